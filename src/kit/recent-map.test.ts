/*
 * Shows that rewriting an entry renews its place in a full map, while reading it doesn't.
 */
import { expect, test } from 'vitest';
import { RecentMap } from './recent-map.ts';

test('the oldest entry makes room, however often it was read', () => {
  const map = new RecentMap<string, number>(2).set('a', 1).set('b', 2).set('a', 3);
  map.get('b');
  expect([...map.set('c', 4)]).toEqual([
    ['a', 3],
    ['c', 4],
  ]);
});
