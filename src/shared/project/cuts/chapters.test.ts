import { expect, test } from 'vitest';
import { chapterLines, clockText, tenthsText } from './chapters.ts';

test('chapters are listed as video sites want them', () => {
  const at = (...starts: number[]) => starts.map((start) => ({ title: `<${start}>  장`, start }));
  const same = (time: number) => (time === 50 ? null : time);
  expect(chapterLines(at(3, 6, 50, 70, 75, 3700, 3795), same, 3800)).toEqual([
    '0:00 6 장',
    '1:10 70 장',
    '1:01:40 3700 장',
  ]);
  expect(chapterLines(at(0, 20), same)).toEqual([]);
});

test.each([
  [22.97, '0:23', '0:23.0'],
  [24.94, '0:24', '0:24.9'],
  [59.96, '1:00', '1:00.0'],
  [3599.98, '1:00:00', '1:00:00.0'],
])('%d s are the same moment on every clock', (seconds, clock, tenths) => {
  expect([clockText(seconds), tenthsText(seconds)]).toEqual([clock, tenths]);
});
