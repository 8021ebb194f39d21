import fc from 'fast-check';
import { expect, test } from 'vitest';
import { framingAt, pathWithin, windowCentre } from '#geometry/face-path.ts';
import { trackPath } from './follow-path.ts';
import { easeFromPrevious } from './path-ease.ts';

const BOX = { fill: true, targetAspect: 9 / 16 };
/** Share of the source's width, for a face of 0.2. */
const WINDOW = 81 / 256;

function pathOf(places: readonly number[], faceTrackGaps: number[][] = [], move?: true) {
  const faceTrack = places.map((cx, index) => [10 + index / 4, cx, 0.4, 0.2]);
  const path = trackPath(
    { faceTrack, faceTrackGaps, from: 10, to: 10 + places.length / 4 },
    { ...BOX, move },
  );
  return { path, centreAt: (t: number) => windowCentre(framingAt(path!, 10 + t).alignX, WINDOW) };
}
const listOf = (length: number, place: (index: number) => number) =>
  Array.from({ length }, (_, index) => place(index));

test('the window rests while the face sways or is falsely seen once, and goes after one that walks', () => {
  const { path } = pathOf(listOf(40, (index) => (index === 20 ? 0.9 : 0.4 + 0.02 * Math.sin(index))));
  expect(path!.keys.map(({ vx }) => vx)).toEqual([0, 0]);
  expect(path!.keys[1]!.alignX).toBe(path!.keys[0]!.alignX);

  const place = (t: number) => 0.2 + 0.1 * Math.min(5, Math.max(0, t - 2));
  const { centreAt } = pathOf(listOf(40, (index) => place(index / 4)));
  for (let t = 0; t < 10; t += 0.1) expect(Math.abs(centreAt(t) - place(t))).toBeLessThan(0.2 * WINDOW);
  expect(centreAt(1)).toBeCloseTo(centreAt(0), 3);
  expect(centreAt(9.9)).toBeCloseTo(centreAt(9), 3);
});

test('where a cut goes on after its faces, the window comes to rest', () => {
  const { centreAt } = pathOf(listOf(40, (index) => 0.2 + 0.05 * Math.max(0, index - 34)));
  expect(centreAt(10) - centreAt(9.9)).toBeGreaterThan(0.01);
  expect(centreAt(11.5) - centreAt(10)).toBeLessThan(0.1 * WINDOW);
});

test.each([
  ['a slow walk', 0.016, []],
  ['a walk', 0.06, []],
  ['a walk on which the face is lost for a second', 0.06, [[15, 16]]],
])('the window goes evenly with %s', (_, speed, gaps) => {
  const { centreAt } = pathOf(
    listOf(48, (index) => 0.2 + (speed * index) / 4),
    gaps,
  );
  for (let t = 3; t < 9; t += 0.25) {
    const now = (centreAt(t + 0.25) - centreAt(t)) / 0.25;
    expect(Math.abs(now / speed - 1), `after ${t} s`).toBeLessThan(0.3);
  }
});

test('however the face jumps, the window stays in the source, and is neither fast nor sudden', () => {
  const stays = fc.array(fc.double({ min: 0, max: 1, noNaN: true }), { minLength: 2, maxLength: 12 });
  fc.assert(
    fc.property(stays, (places) => {
      const { path, centreAt } = pathOf(places.flatMap((cx) => [cx, cx, cx, cx, cx]));
      const dt = 0.05;
      for (let t = 0; path && t < places.length * 1.25 - 0.35; t += dt) {
        const [a, b, c] = [centreAt(t), centreAt(t + dt), centreAt(t + 2 * dt)];
        expect(Math.abs(b - 0.5)).toBeLessThan((1 - WINDOW) / 2 + 0.002);
        expect(Math.abs(b - a) / dt).toBeLessThan(0.51 * WINDOW);
        expect(Math.abs(c - 2 * b + a) / dt ** 2).toBeLessThan(1.55 * WINDOW);
      }
    }),
    { seed: 20 },
  );
});

test('in a gap the window waits a second and then drifts to the middle', () => {
  const { centreAt } = pathOf(
    listOf(40, (index) => 0.2 + 0.01 * (index % 2)),
    [[14, 20]],
  );
  expect(centreAt(5)).toBeCloseTo(centreAt(0), 2);
  expect(centreAt(9) - centreAt(8)).toBeCloseTo(WINDOW / 8, 2);
});

test('a picture and a rare face have no path, and a move is straight', () => {
  expect(pathOf(listOf(20, () => 0.3)).path).toBeNull();
  expect(
    pathOf(
      listOf(40, (index) => index / 40),
      [[12, 20]],
    ).path,
  ).toBeNull();
  expect(pathOf([0.3, 0.9, 0.1, 0.9, 0.7], [], true).centreAt(0.5)).toBeCloseTo(0.5, 3);
});

test('a face that never rests stays in the window to the end of ten minutes', () => {
  const place = (t: number) => 0.5 + 0.12 * Math.sin(t / 4) + 0.06 * Math.sin(t);
  const { centreAt } = pathOf(listOf(2400, (index) => place(index / 4)));
  for (let t = 1; t < 599; t += 0.5) expect(Math.abs(centreAt(t) - place(t))).toBeLessThan(0.25 * WINDOW);
});

test('a piece of a path draws the same curve', () => {
  const { path } = pathOf(listOf(40, (index) => 0.2 + index / 70));
  const piece = pathWithin(path!, 12.1, 17.3)!;
  for (const t of [0, 0.07, 2.5, 5.2])
    expect(framingAt(piece, t).alignX).toBeCloseTo(framingAt(path!, 12.1 + t).alignX, 2);
});

test('a cut that goes on from another eases over from its window, pulling out on the way when asked', () => {
  const [before, after] = [
    { zoom: 1.6, alignX: 20, alignY: 50 },
    { zoom: 1.8, alignX: 80, alignY: 30 },
  ];
  const face = { cx: 0.8, cy: 0.4, h: 0.1, aspect: 16 / 9, blend: 0.8, via: true as const };
  const eased = (startSeconds: number) =>
    easeFromPrevious(
      after,
      before,
      { startSeconds: 0, endSeconds: 5 },
      { startSeconds, endSeconds: 9 },
      face,
      BOX,
    )!;
  const [start, middle, end] = [0, 0.4, 0.8].map((t) => framingAt(eased(5).path!, t));
  expect(start).toEqual({ zoom: 1.6, alignX: expect.closeTo(20, 1), alignY: expect.closeTo(50, 1) });
  expect([middle!.zoom, end]).toEqual([expect.closeTo(1), after]);
  expect(eased(5.1)).toBe(after);
});
