import { expect, it } from 'vitest';
import { attrOf, finishText, scanTags, tidyLines } from './markup.ts';

/** Returns the page with each reported tag as [name]. */
function scanned(page: string): string {
  let told = '';
  scanTags(
    page,
    (_tag, name, isEnd, isSelfClosing) => {
      told += `[${isEnd ? '/' : ''}${name}${isSelfClosing ? '/' : ''}]`;
    },
    (text) => {
      told += text;
    },
  );
  return told;
}

it.each([
  ['<!doctype html><P class="a">가<br/>나</w:t>', '[p]가[br/]나[/w:t]'],
  ['1 < 2 <b>참</b> 3 < 4', '1 < 2 [b]참[/b] 3 < 4'],
  ['앞<!-- <b> -->뒤<!-- 끝나지 않은 <i>주석', '앞뒤'],
  [`<a ${'x'.repeat(5000)}>뒤`, `<a ${'x'.repeat(5000)}>뒤`],
])('tells tags from text (%#)', (page, told) => expect(scanned(page)).toBe(told));

it('gets through megabytes of stray marks', () => {
  // If the scanner searched again from each "<", this text would take hours.
  const stray = '<'.repeat(2_000_000);
  expect(scanned(stray)).toHaveLength(stray.length);
  expect(scanned(`${stray}b>`)).toHaveLength(stray.length + 2);
});

it('reads references once, and leaves no blank lines', () => {
  expect(finishText(['&amp;lt; &#xAC00;&#45208; a&nbsp;b', ' caf&eacute; &valueOf;'])).toBe(
    '&lt; 가나 a b café &valueOf;',
  );
  expect(tidyLines(' 가\u200b \t나\r\n\n\u00a0\n다 ')).toBe('가 나\n다');
});

it('reads an attribute by its whole name, however it is quoted', () => {
  const tag = `img data-src='a.jpg?x=1&amp;y=2' SRC = "b&nbsp;.jpg" width=120`;
  const values = ['src', 'data-src', 'width', 'alt'].map((name) => attrOf(tag, name));
  expect(values).toEqual(['b\u00a0.jpg', 'a.jpg?x=1&y=2', '120', '']);
});
