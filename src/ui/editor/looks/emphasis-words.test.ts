import { expect, test } from 'vitest';
import { MAX_EMPHASIS_WORDS } from '#shared/project/editor-limits.ts';
import type { EmphasisKeyword } from '#shared/project/project-types.ts';
import { emphasisCommandsForText, selectedWordText } from './emphasis-words.ts';

const LINES = ['면접 떨어지는 사람들의', '공통점 딱 하나'];

test.each([
  ['part of a word takes its particle along', { line: 0, start: 8, end: 10 }, '사람들의'],
  ['backwards, with a blank at each end', { line: 0, start: 8, end: 2 }, '떨어지는'],
  ['over two words', { line: 1, start: 1, end: 5 }, '공통점 딱'],
  ['only a blank', { line: 0, start: 2, end: 3 }, null],
  ['beyond the line', { line: 1, start: 7, end: 99 }, '하나'],
  ['made before the line changed', { line: 0, start: 0, end: 2, text: '면접에서' }, null],
  ['no such line', { line: 2, start: 0, end: 2 }, null],
])('%s', (_, selection, word) => {
  expect(selectedWordText(LINES, selection)).toBe(word);
});

test('a word that has a colour is changed; a new one is made as long as the film would draw it', () => {
  const known: EmphasisKeyword = { id: 'a', text: '하나', color: 'yellow' };
  const from = (text: string, keywords: readonly EmphasisKeyword[]) =>
    emphasisCommandsForText(
      { text, keywords, clipId: 'clip', newId: () => 'new', color: 'green' },
      { color: 'green' },
    );
  expect(from(' 하나 ', [known])).toEqual([
    { type: 'set-emphasis', clipId: 'clip', keywordId: 'a', color: 'green' },
  ]);
  expect(from('딱', [known]).map(({ type }) => type)).toEqual(['color-title-text', 'set-emphasis']);
  const full = Array.from({ length: MAX_EMPHASIS_WORDS }, (_, place) => ({ ...known, text: `${place}` }));
  expect(from('딱', full)).toEqual([]);
  expect(from('  ', [])).toEqual([]);
});
