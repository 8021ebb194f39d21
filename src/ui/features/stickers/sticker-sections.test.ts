/*
 * Checks `stickerSections` against the real sticker files and the real emoji catalogue, so a
 * sticker added without Korean search words fails here.
 */
import { readdirSync } from 'node:fs';
import { expect, test } from 'vitest';
import { EMOJI, EMOJI_GROUPS, SKIN_TONES } from '#media/emoji/emoji-catalog.ts';
import { type Shelf, stickerSections } from './sticker-sections.ts';

/**
 * `a002-like.png` becomes `a002-like`; names without the extension yield an empty array, which
 * `flatMap` drops. The path is relative to the working directory.
 */
const ids = readdirSync('assets/stickers').flatMap((name) => /^(.*)\.png$/.exec(name)?.[1] ?? []);
/**
 * The id doubles as path and url, so expected sources can be written as ids.
 */
const stock = {
  stickers: ids.map((id) => ({ id, path: id, url: id })),
  catalog: { emoji: EMOJI, groups: EMOJI_GROUPS, animated: { tones: SKIN_TONES, extra: [], stickers: [] } },
};
const cellsOf = (shelf: Shelf, query = '') =>
  stickerSections(stock, shelf, query).flatMap(({ cells }) => cells);

test('every built-in sticker can be found by a Korean word', () => {
  expect(cellsOf('built-in').filter(({ words }) => !/[가-힣]/.test(words))).toEqual([]);
});

test('a search takes all its words, begins with what needs no network, and offers only what the style has', () => {
  const sources = (shelf: Shelf, query: string) => cellsOf(shelf, query).map(({ source }) => source);
  expect(sources('built-in', ' 따봉 ')).toEqual([
    { path: 'a002-like' },
    { path: expect.stringContaining('1f44d') },
    { code: '1f44d', style: '2d' },
  ]);
  // NFD splits Hangul syllables into separate letters, so this matches only because the query is
  // normalized first.
  expect(sources('3d', '대한민국 kr'.normalize('NFD'))).toEqual([{ code: '1f1f0_1f1f7', style: '3d' }]);
  expect(sources('anim', '대한민국')).toEqual([]);
  expect(cellsOf('2d', '불')[0]!.name).toBe('불');
  // The catalogue has only the formal words for shapes.
  const names = (query: string) => cellsOf('built-in', query).map(({ name }) => name);
  // `도형` is found through `shapeWords`, which adds `동그라미 도형` to a name ending in `원`.
  expect(names('도형')).toEqual(expect.arrayContaining(['오른쪽 화살표', '파란 원', '빨간색 사각형']));
  expect([names('네모'), names('동그라미')]).toEqual([
    expect.arrayContaining(['빨간색 사각형']),
    expect.arrayContaining(['파란 원']),
  ]);
});
