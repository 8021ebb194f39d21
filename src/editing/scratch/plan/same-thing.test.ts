import { expect, test } from 'vitest';
import { isSameThing } from './same-thing.ts';

const [FRONT, BACK] = [{ base64: 'front' }, { base64: 'back' }];
const SLIPPERS = {
  text: '포근 슬리퍼, 12월 24일까지 세일',
  product: { name: '포근 슬리퍼', price: 29000, sale: 19900 },
  photos: [{ ...FRONT, product: true as const }, BACK],
};

test.each([
  ['its photos in another order and without their marks', { ...SLIPPERS, photos: [BACK, FRONT] }, true],
  ['no sale price', { ...SLIPPERS, product: { name: '포근 슬리퍼', price: 29000 } }, true],
  ['another date', { ...SLIPPERS, text: '포근 슬리퍼, 12월 31일까지 세일' }, true],
  ['its name alone', { product: { name: '포근 슬리퍼' } }, true],
  ['new photos', { ...SLIPPERS, photos: [{ base64: 'red' }] }, false],
  ['another name', { ...SLIPPERS, product: { name: '겨울 장갑', price: 29000 } }, false],
  ['nothing in common', { link: { url: 'https://cat.test', text: '고양이' } }, false],
])('material with %s', (_, now, expected) => {
  expect(isSameThing(SLIPPERS, now)).toBe(expected);
});
