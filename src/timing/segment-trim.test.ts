import { expect, test } from 'vitest';
import type { SilenceTrimMode } from '#shared/project/project-types.ts';
import {
  alignCueCutsToSpeech,
  easeCaptionsIntoSpeech,
  findSentenceGapBefore,
  getAudibleCaptions,
  getCaptionTrimOffsets,
  getNeighborExpandLimits,
  shiftCaptionWords,
} from './segment-trim.ts';

/** Reads ranges from a text such as "1-2 5-5.5". */
const spans = (text: string) =>
  text.split(' ').flatMap((span) => {
    const [startSeconds = 0, endSeconds = 0] = span.split('-').map(Number);
    return span ? [{ startSeconds, endSeconds }] : [];
  });
const cutOf = (range: string, captions: string) => {
  const { startSeconds, endSeconds } = spans(range)[0]!;
  return { startSeconds, durationSeconds: endSeconds - startSeconds, captions: spans(captions) };
};

test('cuts begin and end inside the pauses around their speech', () => {
  const late = ['100-110', '0.9-3 3.2-9', '99.5-100.8 103.05-103.3 109.3-111'] as const;
  const splitPause = ['100-110', '0.7-9', '100.2-100.6 108.7-109.5 109.505-110.2'] as const;
  const cases: [
    range: string,
    captions: string,
    silences: string,
    mode: SilenceTrimMode,
    head: number,
    tail: number,
  ][] = [
    [...late, 'normal', 0.65, 0.4],
    [...late, 'light', 0.52, 0.2],
    // Someone speaks just before the cut, so the cut is widened.
    ['50-58', '0.1-6.9', '49.2-49.95 57-57.4', 'normal', -0.2, 0.7],
    // A cut that begins and ends in pauses gets no more than these, and never the words behind them.
    ['50-58', '0-8', '49.2-50.05 57.9-59', 'normal', -0.1, -0.2],
    ['50-58', '0.1-8', '57.9-58.1 59-59.5', 'normal', 0, -0.05],
    // The next pauses are too far away. Widening the cut part of the way would only add half a word.
    ['12-14', '0-2', '9-10 17-18', 'normal', 0, 0],
    // The cut doesn't start at a pause inside its first sentence.
    ['200-210', '1-4 4.2-9.5', '199.8-200.3 200.9-201.2 209.6-210.4', 'normal', 0.15, 0.1],
    // Two touching pauses count as one.
    [...splitPause, 'normal', 0, 1],
    [...splitPause, 'light', 0, 0.8],
    // Without a silence map the cut keeps a fixed time around its captions.
    ['0-10', '1.5-8', '', 'normal', 1.25, 1.6],
    ['0-10', '1.5-8', '', 'light', 1.05, 1.3],
    // Nothing is trimmed when less than a second would remain.
    ['0-3', '1.5-1.6', '', 'normal', 0, 0],
  ];
  for (const [range, captions, silences, mode, head, tail] of cases) {
    const trim = getCaptionTrimOffsets(cutOf(range, captions), mode, spans(silences));
    expect(trim.trimStartSeconds).toBeCloseTo(head, 9);
    expect(trim.trimEndSeconds).toBeCloseTo(tail, 9);
  }
});

test('neighbours share a gap; a neighbour from elsewhere in the source sets no limit', () => {
  const range = (startSeconds: number, endSeconds: number) => ({ startSeconds, endSeconds });
  expect(getNeighborExpandLimits(10, 20, range(0, 9), range(20, 30))).toEqual({
    maxExpandStartSeconds: 0.5,
    maxExpandEndSeconds: 0,
  });
  expect(getNeighborExpandLimits(10, 20, range(40, 50), range(1, 5))).toEqual({});
  const cut = cutOf('50-58', '0.1-6.9');
  const map = spans('49.2-49.95');
  const heads = [undefined, 0.1, 0].map(
    (maxExpandStartSeconds) =>
      getCaptionTrimOffsets(cut, 'normal', map, { maxExpandStartSeconds }).trimStartSeconds,
  );
  expect(heads.map((head) => Math.round(head * 1000) / 1000)).toEqual([-0.2, -0.1, 0]);
});

test('captions on silence go, unless all of them would', () => {
  const captions = spans('0-1 2-3');
  expect(getAudibleCaptions(captions, 100, spans('100.1-100.9'))).toEqual([captions[1]]);
  expect(getAudibleCaptions(captions, 100, spans('100.1-100.89'))).toEqual(captions);
  expect(getAudibleCaptions(captions, 100, spans('99-105'))).toEqual(captions);
});

test('a moved caption start keeps its words on the sound', () => {
  const words = [{ text: '말', from: 0.4, to: 0.8 }];
  const caption = { startSeconds: 1, endSeconds: 3, words };
  expect(easeCaptionsIntoSpeech([caption], 10, spans('10.5-11.35'))).toEqual([
    { startSeconds: expect.closeTo(1.4, 9), endSeconds: 3, words: [{ text: '말', from: 0, to: 0.4 }] },
  ]);
  // The next line begins too soon after the speech, so nothing moves.
  const crowded = [caption, { startSeconds: 1.5, endSeconds: 4 }];
  expect(easeCaptionsIntoSpeech(crowded, 10, spans('10.5-11.35'))).toEqual(crowded);

  const pulled = alignCueCutsToSpeech([caption], 10, spans('10.2-10.6'));
  expect(pulled).toEqual([
    { startSeconds: expect.closeTo(0.6, 9), endSeconds: 3, words: [{ text: '말', from: 0.8, to: 1.2 }] },
  ]);
  expect(shiftCaptionWords(caption, Number.NaN)).toEqual({ startSeconds: 1, endSeconds: 3 });
});

test('only a pause between sentences pulls a start back', () => {
  const map = spans('1-1.296 1.4-1.694');
  expect(findSentenceGapBefore(map, 1.8, 0.6)).toEqual(map[0]);
  expect(findSentenceGapBefore(map, 1.8, 0.4)).toBe(null);
});
