import { expect, test } from 'vitest';
import { quantityAtEnd, valueIn } from './amounts.ts';

test.each([
  ['전기차 120대', 120, '120대'],
  ['예산 400조', 4e14, '400조'],
  ['공부 2시간 30분', 2.5, '2시간 30분'],
  ['통장 1만 2천', 12_000, '1만 2천'],
  ['전세 3억 5천', 3.5e8, '3억 5천'],
  ['빚 2조 5천억원', 2.5e12, '2조 5천억원'],
  ['케이크 2조각', 2, '2조각'],
  ['성장 -3.5%', -3.5, '-3.5%'],
  ['성장 +12%', 12, '+12%'],
  ['서울 영하 5도', -5, '영하 5도'],
  ['배송 3-5일', 5, '3-5일'],
  ['커피 ₩4,500', 4500, '₩4,500'],
  ['기록 24:30', 24.5, '24:30'],
  ['대기 약 30분 이내!', 30, '약 30분 이내'],
  ['쌀 10kg 2포대', 2, '2포대'],
  ['1월 -2.4도', -2.4, '-2.4도'],
  ['3월 2일 5시간', 5, '5시간'],
])('%s ends with %d', (line, value, text) => {
  const { start, end, ...found } = quantityAtEnd(line)!;
  expect([found.value, line.slice(start, end)]).toEqual([value, text]);
});

test('other numbers in a line are no quantity, and only units of one kind are compared', () => {
  expect(['3월 매출', '갤럭시 S26', '2026. 12. 25', '12만 명이 봤어요'].map(quantityAtEnd)).toEqual([
    null,
    null,
    null,
    null,
  ]);
  const inMinutes = (line: string) => valueIn(quantityAtEnd(line)!, '분');
  expect(['1시간 30분', '45분', '3개'].map(inMinutes)).toEqual([90, 45, 3]);
});
