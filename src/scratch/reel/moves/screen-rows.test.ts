/*
 * Draws small synthetic screens and checks that `rowHalves` divides them between cards, ignores a
 * menu's frame, and gives up when one card covers the middle.
 */
import { expect, test } from 'vitest';
import { rowHalves } from './screen-rows.ts';

const [WIDTH, HEIGHT] = [60, 390];

/** Draws cards with two lines of text each on a light screen. Each is given by its first line and its height. */
function screenWith(cards: readonly (readonly [number, number])[]) {
  const bitmap = Buffer.alloc(4 * WIDTH * HEIGHT, 250);
  const fill = (x: number, y: number, w: number, h: number, value: number) => {
    for (let line = y; line < y + h; line += 1)
      bitmap.fill(value, 4 * (line * WIDTH + x), 4 * (line * WIDTH + x + w));
  };
  for (const [top, height] of cards) {
    // The margins of 4 columns matter: card and background differ by 15, more than an empty line
    // may vary, so even card lines without text count as filled.
    fill(4, top, WIDTH - 8, height, 235);
    for (const line of [0.25, 0.6]) fill(10, top + Math.round(line * height), 20, 4, 30);
  }
  return { bitmap, width: WIDTH, height: HEIGHT };
}

const LIST = Array.from({ length: 9 }, (_, at) => [10 + at * 42, 34] as const);

test.each([
  ['a list', LIST],
  ['a list that ends early', LIST.slice(0, 4)],
  [
    'cards of several heights',
    [
      [0, 40],
      [50, 110],
      [170, 90],
      [270, 110],
    ] as const,
  ],
])('the halves of %s cut no row', (_, cards) => {
  const [upper, lower] = rowHalves(screenWith(cards))!;
  expect([upper.y, upper.h, lower.y + lower.h]).toEqual([0, lower.y, 1]);
  const edge = lower.y * HEIGHT;
  // The share is rounded to three decimals, so the edge may be off by about 0.2 lines, far less
  // than the gaps between cards.
  expect(cards.filter(([top, height]) => edge > top && edge < top + height)).toEqual([]);
});

test('a menu is divided in spite of its frame', () => {
  const menu = screenWith(LIST);
  for (let line = 0; line < HEIGHT; line += 1) menu.bitmap.fill(0, 4 * line * WIDTH, 4 * (line * WIDTH + 2));
  expect(rowHalves(menu)).toEqual(rowHalves(screenWith(LIST)));
});

test('a screen without rows isn’t divided', () => {
  expect(rowHalves(screenWith([[100, 190]]))).toBeUndefined();
});
