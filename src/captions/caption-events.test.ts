import { expect, test } from 'vitest';
import type { CaptionEvent } from '#shared/render/caption-types.ts';
import {
  buildSegmentBoundaries,
  captionCueEndsAtLineEnd,
  captionRowsFromEvents,
  enforceCaptionEventNonOverlap,
  fillCaptionEventGaps,
  finalizeCaptionEventsForAss,
  holdCaptionEventEnds,
  stabilizeCaptionEvents,
} from './caption-events.ts';

type Span = [start: number, end: number];
const events = (spans: Span[]) => spans.map(([start, end]) => ({ start, end }));
const spans = (list: { start: number; end: number }[]) =>
  list.map(({ start, end }): Span => [Math.round(start * 1000) / 1000, Math.round(end * 1000) / 1000]);

test('the clean-up keeps events apart, in the body and long enough to read', () => {
  const cases: [typeof stabilizeCaptionEvents, Span[], Span[]][] = [
    [stabilizeCaptionEvents, [[9.7, 10.5]], [[9.7, 10]]],
    [stabilizeCaptionEvents, [[9.8, 10.5]], []],
    [
      stabilizeCaptionEvents,
      [
        [1.5, 3],
        [1, 1.3],
      ],
      [
        [1, 1.46],
        [1.5, 3],
      ],
    ],
    [
      stabilizeCaptionEvents,
      [
        [1, 1.5],
        [1.2, 3],
      ],
      [[1.2, 3]],
    ],
    [
      stabilizeCaptionEvents,
      [
        [2, 3],
        [2.02, 3.5],
      ],
      [
        [2, 3],
        [3.04, 3.68],
      ],
    ],
    [
      enforceCaptionEventNonOverlap,
      [
        [2, 3],
        [2.03, 3.5],
      ],
      [[2.03, 3.5]],
    ],
    [
      enforceCaptionEventNonOverlap,
      [
        [2, 3],
        [2.5, 4],
      ],
      [
        [2, 2.46],
        [2.5, 4],
      ],
    ],
    [
      enforceCaptionEventNonOverlap,
      [
        [2, 2.4],
        [2.1, 3],
      ],
      [
        [2, 2.4],
        [2.44, 3],
      ],
    ],
    [
      finalizeCaptionEventsForAss,
      [
        [1, 2],
        [1.9, 3],
      ],
      [
        [1, 1.86],
        [1.9, 3],
      ],
    ],
    [
      finalizeCaptionEventsForAss,
      [
        [1, 2],
        [1.1, 1.5],
      ],
      [[1, 1.24]],
    ],
  ];
  for (const [step, before, after] of cases) {
    const given = events(before);
    expect(spans(step(given, 10)), `${step.name} ${JSON.stringify(before)}`).toEqual(after);
    expect(spans(given)).toEqual(before);
  }
});

test('a line stays after its speech, up to the next cue, but never into the next cut', () => {
  const held = holdCaptionEventEnds(
    [
      { start: 1, end: 2, holdFromSeconds: 2 },
      { start: 2.5, end: 2.9, holdFromSeconds: 2.9 },
      { start: 3.2, end: 4, holdFromSeconds: 4 },
      { start: 6, end: 8, holdFromSeconds: 7 },
      { start: 9, end: 9.5 },
    ],
    { duration: 10, cutBoundaries: [3, 10] },
  );
  expect(spans(held)).toEqual([
    [1, 2.46],
    [2.5, 3],
    [3.2, 4.4],
    [6, 8],
    [9, 9.5],
  ]);
  expect(held.some((event) => 'holdFromSeconds' in event)).toBe(false);
});

test('pauses are filled only when asked for, partly, and inside one cut', () => {
  const list = events([
    [1, 1.5],
    [2, 2.5],
    [6, 7],
    [9, 9.2],
  ]);
  const filled = fillCaptionEventGaps(list, { enabled: true, segmentBoundaries: [3, 10] });
  expect(spans(filled)).toEqual([
    [1, 1.96],
    [2, 3],
    [6, 8.5],
    [9, 9.2],
  ]);
  expect(fillCaptionEventGaps(list)).toBe(list);
});

test('cuts end at their length, and a silent line ends what may stand before it', () => {
  const silent = (startSeconds: number) => ({ startSeconds, endSeconds: 3, text: '', silent: true as const });
  const cuts = [
    { durationSeconds: 4 },
    { durationSeconds: 0 },
    { durationSeconds: 3, captions: [silent(0), silent(1.5), silent(3)] },
  ];
  expect(buildSegmentBoundaries(cuts)).toEqual([4, 5.5, 7]);
  // A sung line stays while the camera changes at 2 s. A spoken one ends with its picture at 5 s.
  const sung = { startSeconds: 0, endSeconds: 1, text: '가', continues: true as const };
  const sungOver = [{ durationSeconds: 2 }, { durationSeconds: 3, captions: [sung] }, { durationSeconds: 1 }];
  expect(buildSegmentBoundaries(sungOver)).toEqual([5, 6]);
});

test('a last cue counts as moved by hand only when it ends away from its line', () => {
  const cue = (toSeconds: number | null) => ({ text: '가', fromSeconds: toSeconds && 0, toSeconds });
  expect(
    [null, [cue(null)], [cue(2.001)], [cue(2.002)]].map((cues) => captionCueEndsAtLineEnd(cues, 2)),
  ).toEqual([true, true, true, true]);
  expect(captionCueEndsAtLineEnd([cue(1.5)], 2)).toBe(false);
});

test('rows are the events as played, and their pieces have the times of the line', () => {
  const event: CaptionEvent = {
    start: 3,
    end: 5,
    text: '{\\fad(18,28)}첫 줄\\N둘째',
    captionId: 'a',
    mergedCaptionIds: null,
    cueIndex: 1,
    cueFromSeconds: 0,
    cueToSeconds: 1.6,
    cueText: '첫 줄\n둘째',
  };
  expect(captionRowsFromEvents([event, { ...event, cueText: '' }], 1.25, new Map([['a', 2]]))).toEqual([
    {
      captionId: 'a',
      mergedCaptionIds: null,
      cueIndex: 1,
      startSeconds: 2.4,
      endSeconds: 4,
      fromSeconds: 0,
      toSeconds: 3.2,
      lines: ['첫 줄', '둘째'],
      text: '첫 줄 둘째',
      tailSeconds: 0.4,
    },
  ]);
});
