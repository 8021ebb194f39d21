/*
 * Checks that faces stay in the frame and below `TITLE_FLOOR`, first for the still crop and then
 * for a moving window. The crop cases go through `cropFor` and back through `boxToFrame`, so both
 * must agree on what a crop means.
 */
import { expect, test } from 'vitest';
import type { WindowMove } from '#shared/scratch/shots.ts';
import { TITLE_FLOOR } from '../reel-plan.ts';
import { belowTitle, cropFor } from './face-places.ts';
import { boxToFrame } from './frame-places.ts';

const face = (x: number, y: number, w: number, h: number) => ({ x, y, w, h });

test.each([
  ['at the side of a wide photo', [face(0.1, 0.3, 0.12, 0.2)], { w: 1800, h: 1200 }],
  ['with the head at the upper edge', [face(0.3, 0.1, 0.4, 0.4)], { w: 1500, h: 1600 }],
  ['high in an upright picture', [face(0.4, 0.17, 0.25, 0.18)], { w: 1080, h: 1920 }],
  [
    'of two people, who both fit',
    [face(0.3, 0.3, 0.08, 0.1), face(0.5, 0.35, 0.08, 0.1)],
    { w: 1600, h: 1200 },
  ],
])('a face %s lies in the frame, below the title', (_, faces, src) => {
  const crop = cropFor(faces, src)!;
  expect((crop.w * src.w) / (crop.h * src.h)).toBeCloseTo(9 / 16, 2);
  for (const box of faces) {
    const { x, y, w } = boxToFrame(box, src, { fit: 'cover', crop });
    expect(x).toBeGreaterThanOrEqual(0);
    expect(x + w).toBeLessThanOrEqual(1);
    expect(y).toBeGreaterThan(TITLE_FLOOR - 0.005);
  }
});

test('no move lifts a face under the title', () => {
  const down: WindowMove = { id: 'pan-tb', z: [1.2, 1.2], cx: [0.5, 0.5], cy: [0.42, 0.58] };
  const { cy, z } = belowTitle(down, [face(0.4, 0.25, 0.2, 0.15)]);
  // The window's upper edge is `cy - 0.5 / z`, and multiplying by `z` turns the distance to the
  // face into a share of the frame. Here `cy` is held at 0.475 instead of 0.58, which puts the
  // face at 0.23.
  expect((0.25 - (cy[1] - 0.5 / z[1])) * z[1]).toBeGreaterThan(TITLE_FLOOR - 0.005);
  expect(belowTitle(down, [])).toEqual(down);
});
