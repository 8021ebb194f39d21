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

const shop = (url: string, title = '포근 슬리퍼') => ({ link: { url, title, text: '' } });
const file = (name: string, text: string) => ({ doc: { name, text } });
const film = (...lengths: number[]) => ({ videos: lengths.map((seconds) => ({ seconds, clips: [] })) });

test.each([
  ['a link', shop('https://www.shop.test/p/7?from=ad1'), shop('https://m.shop.test/p/7?from=ad2#top')],
  [
    'a document',
    file('안내.docx', '겨울 학교는 1월 5일에 열려요'),
    file('안내 최종.docx', '겨울 학교는 1월 6일에 열려요'),
  ],
  ['videos', film(3, 5), film(5)],
])('%s is known again under another address, name or order', (_, before, now) => {
  expect(isSameThing(before, now)).toBe(true);
});

test.each([
  ['product', shop('https://shop.test/p?no=7'), shop('https://shop.test/p?no=8', '겨울 장갑')],
  ['document', file('안내.docx', '겨울 학교는 1월 5일에 열려요'), file('메뉴.docx', '김밥과 떡볶이')],
])('another %s is another thing', (_, before, now) => {
  expect(isSameThing(before, now)).toBe(false);
});
