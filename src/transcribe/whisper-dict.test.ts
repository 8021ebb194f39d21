import { expect, test } from 'vitest';
import type { Transcript, TranscriptWord } from '#shared/project/project-types.ts';
import { applyDictGraft, cutTimes, graftTerms, graftWords } from './dictionary/whisper-dict-graft.ts';
import { applyDictPost, fixWords } from './dictionary/whisper-dict-post.ts';
import { buildSentences } from './whisper/whisper-transcript.ts';

/** Makes one word a second. Half of each second is a pause. */
const wordsOf = (text: string, from = 0): TranscriptWord[] =>
  text
    .split(' ')
    .map((word, index) => ({ index, text: word, start: from + index, end: from + index + 0.5, p: 1 }));
const transcriptOf = (text: string): Transcript => {
  const words = wordsOf(text);
  return { language: 'ko', words, sentences: buildSentences(words), timing: 'aligned' };
};
const textOf = (words: readonly TranscriptWord[]) => words.map(({ text }) => text).join(' ');

test('near misses of dictionary words are corrected, other words and other forms are not', () => {
  const cases = [
    ['카카오톡', '카카오특 카카오특을 카카오특을까', '카카오톡 카카오톡을 카카오특을까'],
    ['대한민국의', '대한민국은 대한민국는', '대한민국은 대한민국는'],
    ['삼성전자', '삼성전기를 삼성전기판 삼성전 (삼성전기)', '삼성전기를 삼성전기판 삼성전 (삼성전기)'],
    ['국립중앙박물관', '국립중앙박물 국립중앙박물관이', '국립중앙박물관 국립중앙박물관이'],
    ['아이폰15', '아이폰16 아이폰1오', '아이폰16 아이폰1오'],
    ['abc', 'abd', 'abd'],
    ['카카오톡, 카카오특', '카카오특', '카카오특'],
    ['사과나무', '바과나무', '바과나무'],
    ['서울 숲길', '… 서울 숩길. 서울', '… 서울 숲길. 서울'],
    [' , ', '카카오특', '카카오특'],
  ] as const;
  expect(cases.map(([terms, heard]) => textOf(fixWords(wordsOf(heard), terms.split(', ')).words))).toEqual(
    cases.map(([, , fixed]) => fixed),
  );
  expect(fixWords(wordsOf('서울 숩길.'), ['서울 숲길']).changes).toEqual([
    { from: '서울 숩길.', to: '서울 숲길' },
  ]);
});

test('only the sentences of corrected words get a new text', () => {
  const before = transcriptOf('반갑습니다. 카카오특을 열어요. 끝.');
  const { transcript, changes } = applyDictPost(before, '카카오톡, 끝');
  expect(changes).toHaveLength(1);
  expect(transcript.sentences.map(({ text }) => text)).toEqual(['반갑습니다.', '카카오톡을 열어요.', '끝.']);
  expect(transcript.sentences[2]).toBe(before.sentences[2]);
  expect(applyDictPost(before, '').transcript).toBe(before);
});

test('a word that only the hearing with the dictionary wrote takes the place of what the first one heard', () => {
  const base = transcriptOf('어제 카카오 특으로 보냈어요. 네.');
  const dict = transcriptOf('어제 카카오톡으로 보냈어요. 네.');
  const { transcript, swaps } = applyDictGraft(base, dict, '카카오톡');
  expect(swaps).toBe(1);
  expect(transcript.words.map(({ index, text, start }) => [index, text, start])).toEqual([
    [0, '어제', 0],
    [1, '카카오톡으로', 1],
    [2, '보냈어요.', 3],
    [3, '네.', 4],
  ]);
  expect(transcript).toMatchObject({ timing: 'aligned', sentences: [{ wordEnd: 1 }, { wordEnd: 2 }, {}] });
});

test('places that the second hearing may have invented are not taken', () => {
  expect(graftTerms('A, AI, 서울 숲길')).toEqual(['ai', '서울숲길']);
  const cases = [
    // Both transcripts contain the term. Only the words around it differ.
    ['카카오톡 보내요', '카카오톡 모네요'],
    // The differing places are longer than six words.
    ['가 나 다 라 마 바 사', '카카오톡'],
    // The second transcript repeats itself nearby.
    ['카특 그리고 우리 집', '카카오톡 그리고 우리우리우리우리 집'],
    // The second transcript has far more text than the first at this place.
    ['앞에 카특 뒤에', '앞에 카카오톡바람구름하늘 뒤에'],
  ] as const;
  for (const [heard, again] of cases) {
    const base = transcriptOf(heard);
    expect(applyDictGraft(base, transcriptOf(again), '카카오톡').transcript).toBe(base);
  }
});

test('long texts are compared in stretches that both hearings pause between', () => {
  const lines = Array.from({ length: 40 }, (_, line) => `${line}번 문장은 카카오특입니다.`);
  const base = lines.flatMap((line, place) => wordsOf(line, place * 10));
  const dict = lines.flatMap((line, place) => wordsOf(line.replace('특', '톡'), place * 10));
  expect(cutTimes(base, dict, 100)).toEqual([86.25, 186.25, 286.25]);
  const limits = { maxCells: 25_000, pieceSeconds: 100 };
  const { words, swaps } = graftWords(base, dict, ['카카오톡'], limits);
  expect(swaps).toBe(40);
  expect(textOf(words)).toBe(textOf(dict));
  // A word that lasts the whole time leaves no pause in which the text could be divided.
  const endless = [{ ...dict[0]!, end: 400 }, ...dict.slice(1)];
  expect(graftWords(base, endless, ['카카오톡'], limits).words).toBe(base);
});
