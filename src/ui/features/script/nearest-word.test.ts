import { expect, test } from 'vitest';
import { nearestWord } from './nearest-word.ts';

test('a drag that ends beside the words of a line marks up to the nearest one', () => {
  const word = (left: number, line: number) => ({
    left,
    right: left + 40,
    top: line * 30,
    bottom: line * 30 + 20,
  });
  const words = [word(0, 0), word(50, 0), word(100, 0), word(0, 1), word(50, 1)];
  const near = ([x, y]: readonly [number, number]) => nearestWord(words, x, y);
  const [pastTheLine, inTheGap, pastTheLastLine, before] = [
    [400, 12],
    [46, 5],
    [200, 40],
    [-30, 45],
  ] as const;
  expect([pastTheLine, inTheGap, pastTheLastLine, before].map(near)).toEqual([2, 1, 4, 3]);
});
