import { bcv_parser } from 'bible-passage-reference-parser/esm/bcv_parser.js';
import * as korean from 'bible-passage-reference-parser/esm/lang/ko.js';
import { expect, test } from 'vitest';
import type { Transcript } from '#shared/project/project-types.ts';
import BIBLE_BOOKS from './bible-books.json' with { type: 'json' };
import { fixScriptureTranscript, fixScriptureWords } from './scripture-refs.ts';
import { withExtraTerms } from './transcribe-terms.ts';

const wordsOf = (said: string) =>
  said.split(' ').map((text, index) => ({ index, text, start: index, end: index + 1 }));

test('an independent parser knows every book by our name, in our order and with our chapters', () => {
  const parser = new bcv_parser(korean);
  const { books, chapters } = parser.translation_info('');
  expect(BIBLE_BOOKS.map(({ name, chapters }) => [parser.parse(`${name} 1:2`).osis(), chapters])).toEqual(
    books.slice(0, 66).map((book) => [`${book}.1.2`, chapters[book]!.length]),
  );
});

test.each([
  ['로마서 팔장 이십팔절', '로마서 8장 28절'],
  ['요한복음, 삼장 십육절에서 십팔절까지 이십절', '요한복음, 3장 16절에서 18절까지 이십절'],
  ['요한복음 3장 십육절, 십팔절', '요한복음 3장 16절, 18절'],
  ['요한복음 삼장 십육절. 십팔절', '요한복음 3장 16절. 십팔절'],
  ['고린도 전서 십삼장 사절', '고린도 전서 13장 4절'],
  ['시편 백십구편 백칠십육절', '시편 119편 176절'],
  ['요한복음 삼장 구절을', '요한복음 3장 구절을'],
  ['요한복음 삼장 삼절과 구절', '요한복음 3장 3절과 9절'],
  ['요한복음 삼장 이백절', '요한복음 3장 이백절'],
  ['유다서 삼절', '유다서 3절'],
  ['로마서 8장 이십팔절입니다', '로마서 8장 28절입니다'],
  ['로마서 팔장에는 이십팔절이었죠', '로마서 8장에는 28절이었죠'],
  ['로마서 8장 이십팔 절 말씀', '로마서 8장 28 절 말씀'],
  ['로마서 8장 28절, 이십구절, 삼십절', '로마서 8장 28절, 29절, 30절'],
  ['로마서 8장 28절부터 구장 삼절까지', '로마서 8장 28절부터 9장 3절까지'],
  [
    '마태복음 이장단은 로마서 팔장 사절기 로마서 8장 이 절',
    '마태복음 이장단은 로마서 8장 사절기 로마서 8장 이 절',
  ],
  [
    '요한복음 이십오장 삼절 요한복음. 삼장 마태복음 사장님 로마서 팔편 로마서 삼절 시편 일백편 시편 오오편',
    null,
  ],
])('%s', (said, written) => {
  const { words } = fixScriptureWords(wordsOf(said));
  expect(words.map(({ text }) => text).join(' ')).toBe(written ?? said);
});

test('only the sentence with a reference is written anew', () => {
  const sentences = [
    { text: '함께 읽어요', wordStart: 0, wordEnd: 1 },
    { text: '로마서 팔장', wordStart: 2, wordEnd: 3 },
  ];
  const given = { words: wordsOf('함께 읽어요. 로마서 팔장'), sentences } as Transcript;
  const { transcript } = fixScriptureTranscript(given);
  expect(transcript.sentences.map(({ text }) => text)).toEqual(['함께 읽어요', '로마서 8장']);
  expect(transcript.words[3]).toEqual({ index: 3, text: '8장', start: 3, end: 4 });
  expect(fixScriptureTranscript(transcript).transcript).toBe(transcript);
});

test("the church's terms follow the user's own, each once, as far as the server takes them", () => {
  const terms = withExtraTerms('아멘, 새벽이슬').split(', ');
  expect([terms.length, ...terms.slice(0, 3), terms.at(-1)]).toEqual([
    82,
    '아멘',
    '새벽이슬',
    '창세기',
    '십자가',
  ]);
  const many = Array.from({ length: 99 }, (_, index) => `말${index}`).join(', ');
  expect(withExtraTerms(many)).toBe(`${many}, 창세기`);
});
