import { expect, it } from 'vitest';
import {
  missingTimelineRanges,
  normalizeTimelineRanges,
  preparedTimelineRanges,
  type TimelineRange,
  validTimelineRanges,
} from './timeline-ranges.ts';

type Pair = [start: number, end: number];
const ranges = (...pairs: Pair[]): TimelineRange[] =>
  pairs.map(([startSeconds, endSeconds]) => ({ startSeconds, endSeconds }));

it('takes a request of at most 1000 real ranges', () => {
  const many = (count: number) => Array.from({ length: count }, (_, index) => ranges([index, index + 1])[0]);
  expect([[], ranges([0, 0.1]), many(1000)].map(validTimelineRanges)).toEqual([true, true, true]);
  const wrong = [null, {}, [null], many(1001), ranges([5, 5]), ranges([-1, 5])];
  expect([...wrong, [{ startSeconds: '1', endSeconds: 5 }]].some(validTimelineRanges)).toBe(false);
});

it.each<[asked: Pair[], duration: number, padding: number, windows: Pair[]]>([
  [[[10, 20]], 100, 0, [[0, 30]]],
  [[[28, 31]], 100, 0, [[0, 60]]],
  [[[95, 99]], 100, 0, [[90, 100]]],
  [[[31, 59]], 100, 0, [[30, 60]]],
  [[[31, 59]], 100, 5, [[0, 90]]],
  [[[-4, 3]], 100, 0, [[0, 30]]],
  [
    [
      [30, 60],
      [0, 30],
    ],
    100,
    0,
    [[0, 60]],
  ],
  [
    [
      [0, 30],
      [60, 90],
    ],
    100,
    0,
    [
      [0, 30],
      [60, 90],
    ],
  ],
  [
    [
      [0, 90],
      [31, 40],
      [95, 96],
    ],
    100,
    0,
    [[0, 100]],
  ],
  [
    [
      [40, 45],
      [50, 60],
      [60, 90],
    ],
    47.5,
    0,
    [[30, 47.5]],
  ],
  [[[0, 30]], 0, 0, []],
  [[[0, 30]], Number.NaN, 0, []],
])('puts %j of %d s with padding %d into the windows %j', (asked, duration, padding, windows) => {
  expect(normalizeTimelineRanges(ranges(...asked), duration, padding)).toEqual(ranges(...windows));
});

it.each<[wanted: Pair[], prepared: Pair[], missing: Pair[]]>([
  [
    [[0, 90]],
    [[30, 60]],
    [
      [0, 30],
      [60, 90],
    ],
  ],
  [[[0, 60]], [[0, 60]], []],
  [[[0, 60]], [], [[0, 60]]],
  [
    [
      [30, 60],
      [90, 150],
    ],
    [
      [0, 40],
      [100, 110],
      [140, 200],
    ],
    [
      [40, 60],
      [90, 100],
      [110, 140],
    ],
  ],
])('of %j with %j prepared, %j is missing', (wanted, prepared, missing) => {
  expect(missingTimelineRanges(ranges(...wanted), ranges(...prepared))).toEqual(ranges(...missing));
});

it('takes a timeline without windows for one of the whole source', () => {
  expect(preparedTimelineRanges({ durationSeconds: 100 })).toEqual(ranges([0, 100]));
  expect(preparedTimelineRanges({ durationSeconds: 100, preparedRanges: [] })).toEqual([]);
  expect(preparedTimelineRanges(null)).toEqual([]);
});
