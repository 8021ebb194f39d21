import { expect, test } from 'vitest';
import { buildSentences, hasDtwTimings, parseWhisperJson } from './whisper-transcript.ts';

type Token = [text: string, tDtw: number, p?: number];

const segment = (text: string, from: number, to: number, ...tokens: Token[]) => ({
  text,
  offsets: { from, to },
  tokens: tokens.map(([token, t_dtw, p]) => ({ text: token, t_dtw, p })),
});
const parse = (...transcription: unknown[]) =>
  parseWhisperJson(
    JSON.stringify({ result: { language: 'ko' }, params: { language: 'auto' }, transcription }),
  );
const timesOf = (...transcription: unknown[]) =>
  parse(...transcription).words.map(({ text, start, end }) => [text, start, end]);

test('noise is no word, and loose pieces never spoil the rest', () => {
  const { language, words, sentences } = parse(
    segment(' 안녕하세요.', 1234.4, 1890.6, ['안녕', -1, 0.9], ['하세요', -1, 0.7], ['.', -1]),
    ...[' [BLANK_AUDIO]', ' (음악)', ' ♪ ♪', ' - ', ''].map((text) => segment(text, 0, 0)),
    null,
    { text: ' 오늘은' },
  );
  expect(language).toBe('ko');
  expect(words).toEqual([
    { index: 0, text: '안녕하세요.', start: 1.234, end: 1.891, p: 0.8 },
    { index: 1, text: '오늘은', start: 0, end: 0, p: 1 },
  ]);
  expect(sentences.map(({ text }) => text)).toEqual(['안녕하세요.', '오늘은']);
  expect(parseWhisperJson({ params: { language: 'ja' } })).toEqual({
    language: 'ja',
    words: [],
    sentences: [],
  });
  expect(() => parseWhisperJson('null')).toThrow();
});

test('alignment marks time a word from its first syllable to its last, never from its full stop', () => {
  const stop = segment(' 막.', 0, 900, ['[_BEG_]', 0], [' 막', 152], ['.', 190]);
  expect(timesOf(stop)).toEqual([['막.', 1.52, 1.87]]);
  // The next word shortens the end of this one. If it starts earlier, this word has no length left.
  expect(timesOf(stop, segment(' 둘', 0, 0, [' 둘', 170]))[0]).toEqual(['막.', 1.52, 1.7]);
  expect(timesOf(stop, segment(' 둘', 0, 0, [' 둘', 140]))[0]).toEqual(['막.', 1.52, 1.52]);
  // A word that has no alignment, while others have, starts where whisper guessed.
  expect(timesOf(stop, segment(' 둘', 3000, 9000, [' 둘', -1]))[1]).toEqual(['둘', 3, 3.35]);

  expect(hasDtwTimings({ transcription: [stop] })).toBe(true);
  expect(hasDtwTimings({ transcription: [segment(' 막', 0, 0, [' 막', -1])] })).toBe(false);
});

test('sentences end at their punctuation or at a pause', () => {
  const sentencesOf = (...words: [text: string, start: number, end: number][]) =>
    buildSentences(words.map(([text, start, end], index) => ({ index, text, start, end, p: 1 }))).map(
      ({ text, wordStart, wordEnd }) => [text, wordStart, wordEnd],
    );
  expect(sentencesOf(['정말!”', 0, 1], ['3.5배', 1, 1.5], ['늘었다', 2.2, 3])).toEqual([
    ['정말!”', 0, 0],
    ['3.5배 늘었다', 1, 2],
  ]);
  expect(sentencesOf(['하나', 1, 1], ['둘', 1.8, 2])).toHaveLength(2);
});
