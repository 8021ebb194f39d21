import { expect, test } from 'vitest';
import { edited, sampleProject } from '../../testing/sample-project.ts';
import type { Project, Segment } from '../project-types.ts';
import { freeCaptionSpan, handSpan } from './hand-captions.ts';

/** The cut lasts 5 s and has lines from 0 to 2.5 s and from 3 to 4.5 s. */
const cut = sampleProject.clips[0]!.segments[0] as Segment;

test("a line of one's own fits between the spoken ones", () => {
  const cases: [time: number, text: string, span: object | null][] = [
    [1, '', null],
    [2.6, '', { from: 2.6, to: 2.9 }],
    [2.9, '긴 글이라서 더 오래', { from: 2.7, to: 3 }],
    [4.6, '', { from: 4.6, to: 4.9 }],
    [5, '', null],
  ];
  for (const [time, text, span] of cases) expect(freeCaptionSpan(cut, time, text)).toEqual(span);
  const later = { ...cut, sourceStart: 100, sourceEnd: 110, captions: [] };
  expect(freeCaptionSpan(later, 102, '여덟 글자입니다요')).toEqual({ from: 102, to: 103 });
});

test('hand-set times give way to spoken lines, and go when too little is left', () => {
  const cases: [from: number, to: number, span: object | null][] = [
    [2, 4, { fromSeconds: 2.5, toSeconds: 3 }],
    [2, 2.7, null],
    [4.5, 9, { fromSeconds: 4.5, toSeconds: 5 }],
    [-1, 2, null],
  ];
  for (const [from, to, span] of cases) expect(handSpan({ from, to }, cut, cut.captions)).toEqual(span);
});

test('a hand-timed line goes on in the second part of its cut, and both parts are edited as one', () => {
  const own = {
    captionId: 'l',
    text: '나의 살던 고향은 꽃피는',
    fromSeconds: 1,
    toSeconds: 5,
    hand: { from: 13, to: 17 },
    wordStart: null,
    wordEnd: null,
  };
  const clip = sampleProject.clips[0]!;
  const song: Segment = {
    id: 'song',
    sourceStart: 12,
    sourceEnd: 20,
    boundaryEditedByUser: false,
    captions: [own],
  };
  const project = { ...sampleProject, clips: [{ ...clip, segments: [song] }] };
  const inSong = { clipId: 'clip', segmentId: 'song', newSegmentId: 'rest' };
  const split = (atSourceSeconds: number) =>
    edited(project, { type: 'split-segment', ...inSong, atSourceSeconds });
  const shown = ({ clips }: Project) =>
    clips[0]!.segments.map((part) => part.captions.map(({ text, hand }) => [text, hand?.from, hand?.to]));
  expect(shown(split(15))).toEqual([[[own.text, 13, 15]], [[own.text, 15, 17]]]);
  expect(shown(split(13.1))).toEqual([[], [[own.text, 13.1, 17]]]);
  // Whoever follows the line finds it in the other part.
  expect(split(13.1).clips[0]!.segments[1]!.captions[0]!.captionId).toBe(own.captionId);
  expect(shown(split(16.9))).toEqual([[[own.text, 13, 17]], []]);
  // Whoever shortens the cut at its start keeps what is left of the line.
  expect(shown(edited(project, { type: 'trim-segment', ...inSong, sourceStart: 14, sourceEnd: 20 }))).toEqual(
    [[[own.text, 14, 17]]],
  );
  const deleted = { fromSourceSeconds: 12, toSourceSeconds: 14 };
  expect(shown(edited(project, { type: 'delete-word-range', ...inSong, ...deleted }))).toEqual([
    [[own.text, 14, 17]],
  ]);

  const at = { clipId: 'clip', captionId: 'l' };
  const changed = edited(
    split(15),
    { type: 'edit-caption-text', ...at, text: '고향의 봄' },
    { type: 'set-caption-hidden', ...at, hidden: true },
  );
  expect(changed.clips[0]!.segments.flatMap(({ captions }) => captions)).toMatchObject([
    { text: '고향의 봄', hidden: true },
    { text: '고향의 봄', hidden: true },
  ]);
});
