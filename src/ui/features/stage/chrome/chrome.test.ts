import { expect, test } from 'vitest';
import { middleEllipsis } from '../view/ko-view.ts';
import { wrapChromeText } from './chrome-layouts.ts';
import { readStageGuides } from './guide-prefs.ts';

test.each([
  ['  \n ', 2, []],
  ['가나다라 마바사', 2, ['가나다라', '마바사']],
  ['가나다라 마바사아 자차카타 파하', 2, ['가나다라', '마바사아…']],
  ['가나다라마바사아자차', 1, ['가나다라…']],
  ['가 나다라마바사아', 2, ['가 나다라마', '바사아']],
])('the caption %j in %i lines', (text, most, lines) => {
  expect(wrapChromeText(text, 1, 4.8, most)).toEqual(lines);
});

test('stored guides are taken whole or not at all', () => {
  const read = (text: string) => readStageGuides({ getItem: () => text });
  const chosen = { deadzone: true, grid: true, platform: 'tiktok' };
  expect(read(JSON.stringify(chosen))).toEqual(chosen);
  for (const text of [
    '{',
    '[]',
    JSON.stringify({ ...chosen, platform: 'other' }),
    JSON.stringify({ ...chosen, grid: 1 }),
  ])
    expect(read(text)).toEqual(readStageGuides(null));
});

test('a long name loses its middle, and no half of a letter', () => {
  expect(middleEllipsis('abcdefghijklmnopqrstu')).toBe('abcdefghi…lmnopqrstu');
  expect(middleEllipsis('🌊'.repeat(21))).toBe(`${'🌊'.repeat(4)}…${'🌊'.repeat(5)}`);
});
