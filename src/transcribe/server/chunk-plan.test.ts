/*
 * Feeds chunkPlan made-up level curves and checks where the chunks begin and how long they are,
 * first on fixed examples and then on random lengths and pauses. Without a curve the cuts fall on
 * whole minutes, with one they move into a pause nearby. The last test checks the digits of
 * chunkPeaks.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { chunkPeaks, chunkPlan } from './chunk-plan.ts';

const STEP = 0.02;
/** Makes a steady sound with parts at other levels. Positions are given in windows. */
function curveOf(seconds: number, loud: number, ...pauses: [from: number, to: number, level: number][]) {
  const db = new Float32Array(Math.round(seconds / STEP)).fill(loud);
  for (const [from, to, level] of pauses) db.fill(level, from, to);
  return { step: STEP, db };
}
/**
 * The first chunk's start is dropped, because 0 is no cut.
 */
const cutsOf = (seconds: number, curve: ReturnType<typeof curveOf> | null) =>
  chunkPlan(seconds, curve)
    .slice(1)
    .map(({ start }) => start);

// A cut needs at least 61 s from the chunk's start, so 60.5 s stay whole, while 61 s leave a last
// chunk of 1 s.
test.each([
  [0.4, '0+0.4'],
  [60.5, '0+60.5'],
  [61, '0+60 60+1'],
  [120.5, '0+60 60+60.5'],
  [125.5, '0+60 60+60 120+5.5'],
])('%s seconds without a curve', (seconds, spans) => {
  const plan = chunkPlan(seconds, null);
  expect(plan.map(({ start, duration }) => `${start}+${duration}`).join(' ')).toBe(spans);
});

const pause = (from: number, to: number, level: number): [number, number, number] => [from, to, level];
// A window is 20 ms, so 2865 to 2880 means 57.3 to 57.6 s, with its middle at 57.45. The search
// for the first cut runs from 55 to 61 s.
test.each([
  ['in the middle of a short pause', 57.45, [pause(2865, 2880, -60)]],
  ['at a whole second inside a longer one', 58, [pause(2895, 2915, -60)]],
  ['in a pause of 160 ms', 57.38, [pause(2865, 2873, -40)]],
  ['at its quiet window next to the minute when a pause has but 140 ms', 57.39, [pause(2865, 2872, -40)]],
  ['in the longer of two pauses', 56, [pause(2780, 2820, -50), pause(2900, 2920, -60)]],
  ['in the quieter of two equal ones', 58.2, [pause(2780, 2800, -55), pause(2900, 2920, -60)]],
  ['within the search, though its pause began before', 55, [pause(2700, 2760, -60)]],
])('a chunk ends %s', (_, cut, pauses) => {
  expect(cutsOf(70, curveOf(70, -20, ...pauses))).toEqual([cut]);
});

test('a steady sound is cut by the minute', () => {
  // Without a quieter place, even in full silence or with levels that are no numbers, the cut
  // stays at the planned minute.
  for (const level of [-20, -100, Number.NaN])
    expect(cutsOf(200, curveOf(200, level))).toEqual([60, 120, 180]);
});

test('chunks cover the whole sound, and the server takes each', () => {
  const levels = fc.array(fc.tuple(fc.integer({ min: 0, max: 20_000 }), fc.integer({ min: 1, max: 60 })));
  fc.assert(
    fc.property(fc.double({ min: 61, max: 400, noNaN: true }), levels, (seconds, pauses) => {
      const quiet = pauses.map(([from, length]): [number, number, number] => [from, from + length, -70]);
      // The curve ends 3 s before the sound, so a search can reach past its last value, and pauses
      // may lie beyond it too.
      const spans = chunkPlan(seconds, curveOf(seconds - 3, -25, ...quiet));
      let end = 0;
      for (const [place, { start, duration }] of spans.entries()) {
        expect(start).toBeCloseTo(end, 9);
        // A cut comes at most 5 s early, hence 55. Only the last chunk may be shorter, down to 1
        // s, less a rounding error.
        expect(duration).toBeGreaterThanOrEqual(place < spans.length - 1 ? 55 : 1 - 1e-9);
        expect(duration).toBeLessThanOrEqual(61);
        end = start + duration;
      }
      expect(end).toBeCloseTo(seconds, 9);
    }),
  );
});

test('the loudness of a chunk is drawn in digits', () => {
  const curve = curveOf(12, -48, [0, 25, -8], [25, 50, -28]);
  const chunks = [
    { start: 0, duration: 12 },
    { start: 12, duration: 1 },
  ];
  // A digit covers 0.5 s, or 25 windows. -8 dB gives 9, and -28 dB gives 4.5, rounded to 5. The
  // second chunk lies past the curve and is drawn as zeros.
  expect(chunkPeaks(curve, chunks)).toEqual([`95${'0'.repeat(22)}`, '0'.repeat(24)]);
});
