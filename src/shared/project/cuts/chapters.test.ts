import { expect, test } from 'vitest';
import { chapterLines } from './chapters.ts';

test('chapters are listed as video sites want them', () => {
  const at = (...starts: number[]) => starts.map((start) => ({ title: `<${start}>  장`, start }));
  const same = (time: number) => (time === 50 ? null : time);
  expect(chapterLines(at(3, 6, 50, 70, 75, 3700, 3795), same, 3800)).toEqual([
    '0:00 6 장',
    '1:15 75 장',
    '1:01:40 3700 장',
  ]);
  expect(chapterLines(at(0, 20), same)).toEqual([]);
});
