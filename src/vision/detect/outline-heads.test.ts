/*
 * Tests the head search on masks drawn by hand, so neither a model nor a real picture is involved.
 * One test draws people of known size and compares the faces with those measures. The other draws
 * shapes that must yield nothing.
 */
import { expect, test } from 'vitest';
import { headsIn } from './outline-heads.ts';

const SIZE = { width: 128, height: 72 };

/** Draws people with a round head on a narrower neck and wide shoulders, as `[middle, top, head's width]`. */
function maskOf(...people: [number, number, number][]): Uint8Array {
  const mask = new Uint8Array(SIZE.width * SIZE.height);
  const isPerson = (x: number, y: number) =>
    people.some(([middle, top, wide]) => {
      const [across, down] = [Math.abs(x + 0.5 - middle) / wide, (y + 0.5 - top) / wide];
      const isHead = (across / 0.5) ** 2 + ((down - 0.62) / 0.62) ** 2 <= 1;
      return isHead || (down > 1 && across < 0.3) || (down > 1.4 && across < 1.4);
    });
  for (const at of mask.keys()) if (isPerson(at % SIZE.width, Math.floor(at / SIZE.width))) mask[at] = 255;
  return mask;
}

test('the face of each person is found in the upper end of their outline', () => {
  const people: [number, number, number][] = [
    [26, 10, 16],
    [96, 24, 14],
  ];
  const faces = headsIn(maskOf(...people), SIZE.width, SIZE.height);
  expect(faces).toHaveLength(2);
  // The search scans from the top row down, so the person whose head begins higher, at 10 rather
  // than 24, comes first in both lists.
  for (const [at, [middle, top, wide]] of people.entries()) {
    const { x, y, w, h } = faces[at]!;
    // A precision of -0.5 allows about 1.6 pixels of difference.
    expect((x + w / 2) * SIZE.width).toBeCloseTo(middle, -0.5);
    expect(y * SIZE.height).toBeGreaterThan(top);
    expect((y + h) * SIZE.height).toBeLessThan(top + 1.6 * wide);
  }
});

test('an empty picture, a wide object and a hand show no face', () => {
  const mask = new Uint8Array(SIZE.width * SIZE.height);
  expect(headsIn(mask, SIZE.width, SIZE.height)).toEqual([]);
  // Fills rows 50 to 71 over the full width, an outline too low for a head 128 pixels wide.
  mask.fill(255, 50 * SIZE.width);
  // Seven pixels stay below the least area of about 111.
  mask.fill(255, 10 * SIZE.width + 5, 10 * SIZE.width + 12);
  expect(headsIn(mask, SIZE.width, SIZE.height)).toEqual([]);
});
