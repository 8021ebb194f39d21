/*
 * Checks how the stage's time map is built from cuts and how playback moves through it. Most tests
 * build a map with `mapOf`, then ask about source seconds. The index passed to `playOrderStep` and
 * `cutEndGuard` is a position in playing order, so a cut with a higher index may lie earlier in
 * the source.
 */
import { expect, it } from 'vitest';
import { buildStageTimeMap, cutEndGuard, isInHole, nextKeptSource, playOrderStep } from './stage-time-map.ts';

/** A cut as the render plan writes it when the cut has the clip's speed. */
const cut = (startSeconds: number, endSeconds: number, more = {}) => ({
  startSeconds,
  endSeconds,
  durationSeconds: endSeconds - startSeconds,
  ...more,
});
const mapOf = (...renderedSegments: ReturnType<typeof cut>[]) =>
  buildStageTimeMap({ renderedSegments, playbackSpeed: 1 });

it('lays the cuts end to end in playing order, and leaves out those without a length', () => {
  const hook = cut(40, 43, { id: 'hook' });
  const map = mapOf(hook, cut(7, 7, { id: 'empty' }), cut(10, 14));
  expect(map).toEqual({
    spans: [
      { sourceStart: 40, sourceEnd: 43, outputStart: 0, outputEnd: 3 },
      { sourceStart: 10, sourceEnd: 14, outputStart: 3, outputEnd: 7 },
    ],
    ids: ['hook', null],
    durationSeconds: 7,
    playbackSpeed: 1,
  });
});

// The first cut has no rate of its own and stays 10 seconds long despite the clip's speed of 2.
// The second has both lengths, so its 4 source seconds take the 2 body seconds given.
it('scales by a cut’s own rate and never by the speed of the clip', () => {
  const own = { startSeconds: 30, endSeconds: 34, rate: 2, sourceDurationSeconds: 4, durationSeconds: 2 };
  const map = buildStageTimeMap({ renderedSegments: [cut(0, 10), own], playbackSpeed: 2 });
  expect(map.spans).toEqual([
    { sourceStart: 0, sourceEnd: 10, outputStart: 0, outputEnd: 10 },
    { sourceStart: 30, sourceEnd: 34, outputStart: 10, outputEnd: 12, rate: 2 },
  ]);
  expect(map.playbackSpeed).toBe(2);

  const speeds = (speed: number, playbackSpeed: number) =>
    buildStageTimeMap({ renderedSegments: [cut(0, 6, { speed })], playbackSpeed }).spans[0];
  // The rate is the cut's speed relative to the clip's: 1.5 / 1.25 = 1.2, and 6 / 1.2 = 5 seconds.
  // Equal speeds give 1, which is left out.
  expect(speeds(1.5, 1.25)).toMatchObject({ rate: 1.2, outputEnd: 5 });
  expect(speeds(1.5, 1.5)).not.toHaveProperty('rate');
});

it('finds nothing in a hole, and where the source goes on', () => {
  const map = mapOf(cut(10, 14), cut(20, 25));
  // A start belongs to its cut and an end doesn't, so 10 is kept and 14 is a hole. NaN fails both
  // comparisons and counts as a hole.
  const holes = [9, 10, 14, 17, 24.9, 25, Number.NaN].map((second) => isInHole(map, second));
  expect(holes).toEqual([true, false, true, true, false, true, true]);
  expect([3, 12, 15, 25].map((second) => nextKeptSource(map, second))).toEqual([10, 12, 20, null]);
});

// Second 12 lies in cuts 0 and 2. The cut believed to be playing decides first, then the preferred
// one, and only then the first match in playing order.
it('plays a scene that is used twice in its turn', () => {
  const map = mapOf(cut(10, 14), cut(30, 32), cut(11, 13));
  expect(playOrderStep(map, 12, 2)).toEqual({ kind: 'stay', spanIndex: 2 });
  expect(playOrderStep(map, 12, null, { prefer: 2 })).toEqual({ kind: 'stay', spanIndex: 2 });
  expect(playOrderStep(map, 12, null)).toEqual({ kind: 'stay', spanIndex: 0 });
});

it('goes on from one cut to the next, and takes a far-off playhead for a jump', () => {
  const map = mapOf(cut(10, 14), cut(14, 18), cut(2, 4));
  // 14.1 is just 0.1 past the first cut and the next one starts at 14, so playback runs on without
  // a seek.
  expect(playOrderStep(map, 14.1, 0)).toEqual({ kind: 'stay', spanIndex: 1 });
  expect(playOrderStep(map, 18.1, 1)).toEqual({ kind: 'seek', sourceSeconds: 2, spanIndex: 2 });
  expect(playOrderStep(map, 4.1, 2)).toEqual({ kind: 'end' });
  // From here on the playhead is 2 seconds past its cut, beyond the 0.75 that count as running
  // over. The place is then looked up in the source: 16 is in cut 1, 6 leads to the next start at
  // 10, and after 20 nothing starts.
  expect(playOrderStep(map, 16, 0)).toEqual({ kind: 'stay', spanIndex: 1 });
  expect(playOrderStep(map, 6, 2)).toEqual({ kind: 'seek', sourceSeconds: 10, spanIndex: 0 });
  expect(playOrderStep(map, 20, 1)).toEqual({ kind: 'end' });
});

it('leaves a cut at the end of the file before the player stops by itself', () => {
  const map = mapOf(cut(50, 59.9), cut(2, 4));
  const at = (seconds: number, rate: number) => playOrderStep(map, seconds, 0, { fileEndSeconds: 60, rate });
  // The lead is 0.15 at normal speed, so the cut is left from 59.75 on. At double speed it grows
  // to 0.3, and 59.65 is already late enough.
  expect(at(59.8, 1)).toEqual({ kind: 'seek', sourceSeconds: 2, spanIndex: 1 });
  expect(at(59.65, 1).kind).toBe('stay');
  expect(at(59.65, 2).kind).toBe('seek');
  // Without a next cut there is nothing to seek to, so the last cut plays to its end.
  expect(playOrderStep(mapOf(cut(50, 59.9)), 59.8, 0, { fileEndSeconds: 60 }).kind).toBe('stay');
});

// The first two cuts are 0.005 apart, within the 0.01 that count as touching. 17.98 is inside the
// lookahead before 18, 17.9 is still too early, and 19 is far enough past to be a jump. With no
// index, the cut is found from the source second.
it('guards the end of a cut, but for cuts that touch and for jumps', () => {
  const map = mapOf(cut(10, 14), cut(14.005, 18), cut(2, 4));
  expect(cutEndGuard(map, 13.98, 0, 0.05)).toBeNull();
  expect(cutEndGuard(map, 17.98, 1, 0.05)).toEqual({ kind: 'seek', sourceSeconds: 2, spanIndex: 2 });
  expect(cutEndGuard(map, 17.9, 1, 0.05)).toBeNull();
  expect(cutEndGuard(map, 19, 1, 0.05)).toBeNull();
  expect(cutEndGuard(map, 3.98, null, 0.05)).toEqual({ kind: 'end' });
});
