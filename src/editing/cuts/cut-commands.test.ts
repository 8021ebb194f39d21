import { expect, test } from 'vitest';
import { edited, SENTENCES, sampleProject, transcriptOf } from '#shared/testing/sample-project.ts';
import {
  autoCutPoints,
  cutCandidates,
  cutRuleWhy,
  snapCutPoint,
  trimClipBy,
  trimEdgeTo,
} from './cut-commands.ts';

// One word is said each second and lasts half a second. Cut b lasts from 5 to 10 s and begins with a sentence.
const clip = sampleProject.clips[0]!;
const { words, sentences } = transcriptOf(...SENTENCES);
const whole = { sourceStart: 0, sourceEnd: 10 };

test('a cut falls where speech leaves room, best behind a sentence', () => {
  const points = cutCandidates(whole, words, sentences);
  expect(points.filter((point) => point.rank === 2).map((point) => point.at)).toEqual([2.75, 4.75, 7.75]);
  expect(points).toHaveLength(9);
  expect(snapCutPoint(whole, 4.4, words, sentences)).toBe(4.75);
  expect(snapCutPoint(whole, 3.9, words, sentences)).toBe(3.75);
  expect(snapCutPoint(whole, 9.3, [], [])).toBe(9.3);
  expect(autoCutPoints(whole, points)).toEqual([4.75]);
});

test('each tool tells why it can do nothing at the playhead', () => {
  const cases = [
    ['split-cut', 2, null],
    ['split-cut', 0.4, 'split-short'],
    ['split-cut', 5.005, 'cut-edge'],
    ['split-cut', 12, 'outside-cut'],
    ['trim-before', 5.005, 'at-start'],
    ['trim-before', 4.6, 'too-short'],
    ['trim-after', 10, 'at-end'],
    ['trim-after', 5.3, 'too-short'],
    ['add-cut', 2.1, 'sentence-end'],
    ['add-cut', 19.8, 'source-end'],
    ['add-cut', 3, null],
  ] as const;
  for (const [kind, playhead, why] of cases)
    expect([kind, playhead, cutRuleWhy(kind, clip, playhead, 20, sentences)]).toEqual([kind, playhead, why]);
  expect(cutRuleWhy('add-cut', null, 2, 20, sentences)).toBe('no-clip');
});

test('an edge stops half a second before the other one, and a cut that is too short can only grow', () => {
  const cut = { sourceStart: 5, sourceEnd: 10 };
  expect(trimEdgeTo(cut, 'start', 9.8)).toEqual({ sourceStart: 9.5, sourceEnd: 10 });
  expect(trimEdgeTo(cut, 'end', 99, 20, { min: 5, max: 12 })).toEqual({ sourceStart: 5, sourceEnd: 12 });
  expect(trimEdgeTo(cut, 'start', 10)).toBeNull();
  const short = { sourceStart: 5, sourceEnd: 5.4 };
  expect(trimEdgeTo(short, 'end', 5.3)).toBeNull();
  expect(trimEdgeTo(short, 'end', 6)).toEqual({ sourceStart: 5, sourceEnd: 6 });
});

test('seconds are taken off a clip as it plays', () => {
  const fast = edited(sampleProject, { type: 'set-segment-speed', clipId: 'clip', segmentId: 'b', speed: 2 });
  const at = { clipId: 'clip' };
  expect(trimClipBy(fast.clips[0]!, 'start', 6)).toEqual({
    commands: [
      { type: 'remove-segment', ...at, segmentId: 'a' },
      { type: 'trim-segment', ...at, segmentId: 'b', sourceStart: 7, sourceEnd: 10 },
    ],
    why: null,
  });
  expect(trimClipBy(clip, 'end', 9.6).why).toBe('too-long');
  expect(trimClipBy(clip, 'end', 1, { locked: true }).why).toBe('locked');
});
