import { expect, test } from 'vitest';
import { priceTurnAt, withoutOthers } from './price-cut.ts';
import { priceOf, pricesIn, splitLabel, withoutAmounts } from './prices.ts';

test.each([
  ['라떼 5,800원', [5800]],
  ['3만 원에 만나요, 30,000원', [30_000, 30_000]],
  ['지금 1만 9,900원', [19_900]],
  ['1.5만 원이면 돼요', [15_000]],
  ['3만 5천 원, 9천9백원', [35_000, 9900]],
  ['1억 2천5백만 원', [125_000_000]],
  ['2개 9,900원', [9900]],
  ['후기 10만 15,000원', [15_000]],
  ['2만 3만 원', [30_000]],
  ['30% 할인, 3만 명', []],
  ['반찬 3팩 만원, 5+5 만원, 율마 만 원 → 오천 원', [10_000, 10_000, 10_000, 5000]],
  ['이천 원, 만 오천 원, 1만 오천 원, 3만 천 원, 오늘만 만원', [2000, 15_000, 15_000, 31_000, 10_000]],
  ['구원을 받아요, 만원버스, 버스가 만원이라, 이천 원조 쌀밥, 몇 천 원, 수십만 원, 만~이만 원', []],
])('the prices of %s are read whole', (line, values) => {
  expect(pricesIn(line).map(({ value }) => value)).toEqual(values);
});

test('a label’s price and its words are told apart', () => {
  expect(['1만9,900원', '2인 세트 1.5만원', '$29.90', '무료'].map(priceOf)).toEqual([
    19_900,
    15_000,
    29.9,
    null,
  ]);
  expect(withoutAmounts('녹차라떼 1만 9,900원 ₩5000 12 KRW wonder').split(/\s+/)).toEqual([
    '녹차라떼',
    'wonder',
  ]);
});

test.each([
  ['', []],
  ['라떼 5,800원', ['라떼 5,800원']],
  ['아이스 녹차라떼 한 잔 5,800원', ['아이스 녹차라떼', '한 잔 5,800원']],
  ['세트 12만 9,900원', ['세트', '12만 9,900원']],
  ['가나다라마바사아자차카타', ['가나다라마바', '사아자차카타']],
  ['특가세트129,900원', ['특가세트', '129,900원']],
])('the label "%s" breaks outside its price', (label, lines) => {
  expect(splitLabel(label)).toEqual(lines);
});

test('the price turns at the words that bring the sale price', () => {
  const turnOf = (line: string, label: string) =>
    priceTurnAt(line, label, { voiceAt: 10, voiceSeconds: line.length });
  const line = '정가 3만 9,000원인데 30% 내려 지금 2만 7,300원';
  expect(turnOf(line, '39,000원')).toBe(10 + line.indexOf('지금'));
  expect(turnOf(line, '27,300원')).toBeNull();
  expect(turnOf(line, '특가')).toBeNull();
});

test.each([
  ['타사 29,900원 → 19,900원', '19,900원'],
  ['케이스 19,900원 (다른 곳 29,900원)', '케이스 19,900원'],
  ['라떼 2,500원 (다른 카페 4,500원)', '라떼 2,500원'],
  ['색다른 곳 9,900원 (정가 12,000원)', '색다른 곳 9,900원 (정가 12,000원)'],
  ['타사보다 싼 19,900원', '타사보다 싼 19,900원'],
])('the label %s keeps only what is asked here', (label, own) => {
  expect(withoutOthers(label)).toBe(own);
});
