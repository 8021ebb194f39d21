import { expect, test } from 'vitest';
import { maskFromOutput, personBox } from './mask-steps.ts';
import { refineMask } from './refine-mask.ts';

type Patch = [x: number, y: number, width: number, height: number, alpha: number];

/** Makes a mask of 200×200 pixels, or a multiple of that. */
function maskOf(patches: Patch[], times = 1) {
  const side = 200 * times;
  const mask = new Uint8Array(side * side);
  for (const [x, y, width, height, alpha] of patches) {
    for (let row = y * times; row < (y + height) * times; row++) {
      mask.fill(alpha, row * side + x * times, row * side + (x + width) * times);
    }
  }
  return mask;
}

test.each([1, 6])(
  'refining keeps people, hair and a soft edge, and nothing else (%i times the size)',
  (times) => {
    const mask = maskOf(
      [
        [20, 100, 60, 100, 255],
        [40, 150, 10, 10, 90], // a shirt
        [150, 150, 40, 50, 255], // a second person
        [150, 10, 20, 20, 255], // a logo
        [80, 120, 30, 20, 30], // haze
        [50, 60, 4, 40, 120], // a strand that reaches far
      ],
      times,
    );
    const before = mask.slice();
    const refined = refineMask(mask, 200 * times, 200 * times);
    const at = (x: number, y: number) => refined[y * times * 200 * times + x * times];
    const expected = [
      [30, 110, 255],
      [45, 155, 90],
      [160, 160, 255],
      [160, 20, 0],
      [80, 130, 30],
      [90, 130, 0],
      [51, 95, 120],
      [51, 85, 60],
      [51, 70, 0],
    ] as const;
    expect(expected.map(([x, y]) => [x, y, at(x, y)])).toEqual(expected);
    expect(refined.every((alpha, index) => alpha <= before[index]!)).toBe(true);
    expect(Buffer.compare(mask, before)).toBe(0);
  },
);

test('a mask that is nowhere sure stays, and one that is nowhere strong goes', () => {
  const faint = maskOf([[20, 20, 50, 50, 127]]);
  expect(refineMask(faint, 200, 200)).toEqual(faint);
  expect(refineMask(maskOf([[20, 20, 50, 50, 152]]), 200, 200).some(Boolean)).toBe(false);
});

test.each<[string, Patch[], object | null]>([
  ['a figure', [[5, 6, 20, 30, 9]], { x: 5, y: 6, width: 20, height: 30 }],
  ['a shadow of one', [[5, 6, 20, 30, 8]], null],
  ['a speck', [[5, 6, 14, 14, 255]], null],
  ['the whole picture', [[0, 0, 200, 200, 255]], null],
  [
    'a close-up',
    [
      [0, 0, 200, 200, 100],
      [0, 12, 200, 188, 255],
    ],
    { x: 0, y: 0, width: 200, height: 200 },
  ],
])('the box of %s', (_, patches, box) => {
  expect(personBox(maskOf(patches), { width: 200, height: 200 })).toEqual(box);
});

test("the model's output becomes a mask", () => {
  expect([...maskFromOutput(Float32Array.of(-2, 0, 6))]).toEqual([0, 64, 255]);
  expect([...maskFromOutput(Float32Array.of(3, 3))]).toEqual([0, 0]);
});
