import { expect, it } from 'vitest';
import { apolloOf, placeFactsOf, placeIdOf, placeText } from './place-page.ts';

it.each([
  ['https://pcmap.place.naver.com/restaurant/12345/menu', '12345'],
  ['https://m.place.naver.com/share?id=123456789012345', '123456789012345'],
  ['https://m.place.naver.com/share?id=123', null],
  ['https://place.naver.com/12345', null],
  ['https://m.map.naver.com/map?pinId=4444&id=5555', '4444'],
  ['https://map.naver.com/p/place/cafe?pinId=4444', null],
  ['https://elsewhere.test/place/12345', null],
])('finds the place in %s', (link, id) => expect(placeIdOf(new URL(link))).toBe(id));

it('takes no block that lies far from its name, is open or is no JSON', () => {
  const pages = [
    `__APOLLO_STATE__${' '.repeat(25)}{}`,
    '__APOLLO_STATE__ = {"a": {}',
    '__APOLLO_STATE__ = {a}',
    '{}',
  ];
  expect(pages.map(apolloOf)).toEqual([null, null, null, null]);
});

it('tells only what a bare block holds, and falls back on the delivery menu', () => {
  const base = { 'PlaceDetailBase:1': { name: '국숫집' } };
  expect(placeText(placeFactsOf(base)!)).toBe('가게 이름: 국숫집');
  const dishes = Array.from({ length: 40 }, (_, at) => [
    `PlaceDetail_BaeminMenu:${at}`,
    { name: `국수 ${at}`, price: 9_999_999 + at },
  ]);
  const { menus } = placeFactsOf({ ...base, ...Object.fromEntries(dishes) })!;
  expect(menus).toHaveLength(30);
  expect(menus.slice(0, 2)).toEqual([{ name: '국수 0', price: 9_999_999 }, { name: '국수 1' }]);
  expect(placeFactsOf({ 'PlaceDetailBase:1': { name: 7 } })).toBeNull();
});
