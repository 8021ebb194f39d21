import { expect, test } from 'vitest';
import { brokenBySense } from './line-breaks.ts';

test.each([
  // Lines of equal length would give "… 수련회, 함께 / 걷는 …".
  ['2026 여름 전교인 수련회, 함께 걷는 믿음의 길', 9, 0, '2026 여름 / 전교인 수련회, / 함께 걷는 믿음의 길'],
  ['항상 기뻐하라 쉬지 말고 기도하라', 9, 0, '항상 기뻐하라 / 쉬지 말고 기도하라'],
  ['자기 이름을 위하여 의의 길로 인도하시는도다', 14, 0, '자기 이름을 위하여 / 의의 길로 인도하시는도다'],
  [
    '추수감사절, 온 가족이 함께 드리는 감사의 잔치',
    9,
    4,
    '추수감사절, / 온 가족이 함께 / 드리는 감사의 잔치',
  ],
  ['우리가 쓴\n두 줄', 9, 4, '우리가 쓴 / 두 줄'],
])('"%s" is broken where it reads well', (text, width, mostLines, lines) => {
  expect(brokenBySense(text, { width, size: 1 }, mostLines).text.replaceAll('\n', ' / ')).toBe(lines);
});
