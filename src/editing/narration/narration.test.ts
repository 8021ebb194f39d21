import { expect, test } from 'vitest';
import type { NarrationLine } from '#shared/project/project-types.ts';
import type { TtsVoice } from '#shared/speech.ts';
import { cutOffSeconds, linesIn, repairLines, splitNarrationSentences, spreadLines } from './lines.ts';
import { pickShownVoices } from './shown-voices.ts';

const linesOf = (...times: [seconds: number, at?: number][]): NarrationLine[] =>
  times.map(([seconds, at = 0]) => ({ text: '말', path: 'a.mp3', seconds, at }));
const starts = (lines: NarrationLine[]) => lines.map(({ at }) => at);

test.each([
  ['왔습니다.참  좋아요.끝', ['왔습니다.', '참 좋아요.', '끝']],
  ['3.5배예요!   "정말?!" 네…\n  ', ['3.5배예요!', '"정말?!"', '네…']],
  ['그렇다...)다음 a.b?c', ['그렇다...)', '다음 a.b?c']],
  ['Dr. Kim and I. We met J. K. Rowling.', ['Dr. Kim and I.', 'We met J. K. Rowling.']],
  [' ', []],
])('%j falls into its sentences', (text, sentences) => {
  expect(splitNarrationSentences(text)).toEqual(sentences);
});

test('lines get equal gaps, never overlap, and stay in the clip while they fit', () => {
  expect(starts(spreadLines(linesOf([1], [2], [1]), 10))).toEqual([0, 3, 7]);
  expect(starts(spreadLines(linesOf([1], [2], [1]), 2))).toEqual([0, 1, 3]);
  expect(starts(repairLines(linesOf([4, 0], [2, 3], [1, 7]), 10))).toEqual([0, 4, 7]);
  expect(starts(repairLines(linesOf([1, 0], [2, 3], [6, 7]), 10))).toEqual([0, 2, 4]);
  expect(starts(repairLines(linesOf([1, 0], [9, 3], [6, 7]), 10))).toEqual([0, 1, 10]);
});

test('a clip of another length spreads the lines anew, behind the start', () => {
  const narration = { path: 'a.m4a', from: 2, volume: 1, seconds: 10, lines: linesOf([1, 0], [2, 7]) };
  expect([10, 9, 4].map((seconds) => starts(linesIn(narration, seconds)))).toEqual([
    [0, 7],
    [0, 3],
    [0, 1],
  ]);
  expect([10, 9, 4].map((seconds) => cutOffSeconds(narration, seconds))).toEqual([1, 0, 1]);
});

test('a short list has the best grade first, and the genders in turn', () => {
  const voices = ['standard f', 'hd f', 'hd f', 'hd f', 'hd m'].map((told, key) => {
    const [tier, gender] = told.split(' ');
    return { key: `${key}`, label: told, tier, gender } as TtsVoice;
  });
  expect(pickShownVoices(voices, 3).map(({ key }) => key)).toEqual(['1', '4', '2', '0']);
});
