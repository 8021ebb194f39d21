import { expect, test } from 'vitest';
import { plannedOf, planOf } from '../testing.ts';
import { correctedPrices, withPrices } from './follow-prices.ts';

const SLIPPERS = { text: '포근 슬리퍼, 첫 달 2만 9천 원', product: { name: '포근 슬리퍼', price: 29000 } };

test('a script says the corrected price wherever it said the old one, and nothing else changes', () => {
  const planned = plannedOf(
    planOf([
      { text: '발이 시리면 29,000원짜리 슬리퍼예요', card: { kind: 'price', label: '슬리퍼 29,000원' } },
      { text: '세탁은 2만 9천 원어치 품을 덜어 줘요' },
      { text: '배송비 3,000원은 따로예요', card: { kind: 'price', label: '정가 29,000원' } },
    ]),
  );
  const page = (from: string) => ({ link: { url: `https://shop.test/7?from=${from}`, text: '따뜻해요' } });
  const corrected = correctedPrices(
    { ...SLIPPERS, ...page('search') },
    {
      ...page('friend'),
      text: '포근 슬리퍼,  첫 달 27,000원.',
      product: { name: '포근 슬리퍼', price: 27000 },
    },
  );
  const { scenes } = withPrices(planned, corrected!).plan;
  expect(scenes.map(({ text, card }) => [text, card?.label])).toEqual([
    ['발이 시리면 27,000원짜리 슬리퍼예요', '슬리퍼 27,000원'],
    ['세탁은 27,000원어치 품을 덜어 줘요', undefined],
    ['배송비 3,000원은 따로예요', '정가 27,000원'],
  ]);
  expect(withPrices(planned, new Map([[5000, 6000]]))).toBe(planned);
});

test.each([
  ['another name', { ...SLIPPERS, product: { name: '따뜻 슬리퍼', price: 27000 } }],
  ['a sale price that is new', { ...SLIPPERS, product: { ...SLIPPERS.product, sale: 19900 } }],
  ['other words', { ...SLIPPERS, text: '포근 슬리퍼, 이번 주 2만 9천 원' }],
  [
    'one price that became two',
    { text: '포근 슬리퍼, 첫 달 25,000원', product: { name: '포근 슬리퍼', price: 27000 } },
  ],
])('%s is more than a corrected price', (_, now) => {
  expect(correctedPrices(SLIPPERS, now)).toBeNull();
});
