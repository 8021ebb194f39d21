import { expect, test } from 'vitest';
import type { CaptionedCut } from '#shared/render/caption-types.ts';
import {
  buildBodySilenceGaps,
  buildCueTimeMapper,
  clipGaps,
  matchCueWords,
  planWordCueWindows,
  resolveLineWords,
} from './cue-timing.ts';

const gap = (startSeconds: number, endSeconds: number) => ({ startSeconds, endSeconds });

test('a share of the text becomes a moment of speech, never of a pause', () => {
  const cases: [number, ReturnType<typeof gap>[], number, number][] = [
    [4, [gap(1, 2)], 0.5, 2.5],
    [4, [gap(1, 2)], 1 / 3, 1],
    [4, [gap(1, 1.11)], 0.5, 2],
    [4, [gap(1, 1.13)], 0.5, 2.065],
    // With almost no speech, or in a window of no length, the share applies to the plain time.
    [4, [gap(0.1, 3.95)], 0.5, 2],
    [10, [gap(0, 8.5)], 0.5, 5],
    [0, [gap(0, 1)], 0.5, 0],
    [4, [], 7, 4],
  ];
  for (const [end, gaps, share, moment] of cases) {
    expect(buildCueTimeMapper(0, end, gaps)(share)).toBeCloseTo(moment, 9);
  }
  expect(clipGaps([gap(3, 5), gap(0, 1.5), gap(1.2, 2), gap(2.5, 2.6)], 1, 4)).toEqual([
    gap(1, 2),
    gap(3, 4),
  ]);
});

test('silences of the source fall on the body with the rate of their cut', () => {
  const cut = (startSeconds: number, endSeconds: number, durationSeconds: number, rate?: number) =>
    ({ id: 'a', startSeconds, endSeconds, durationSeconds, rate }) as CaptionedCut;
  const cuts = [cut(100, 110, 10), cut(150, 160, 0), cut(200, 205, 2.5, 2)];
  expect(buildBodySilenceGaps(cuts, [gap(104, 105), gap(201, 202)])).toEqual([gap(4, 5), gap(10.5, 11)]);
  expect(buildBodySilenceGaps(cuts, null)).toEqual([]);
});

test('words of a line land on the body, or all of them are left out', () => {
  const resolve = (...words: [number, number][]) =>
    resolveLineWords(
      words.map(([from, to]) => ({ text: ' 말 ', from, to })),
      10,
      12,
    );
  expect(resolve([-0.5, 0.2], [0.2, 0.4], [0.2, 0.5], [2.25, 3])).toEqual([
    { text: '말', start: 10, end: 10.2 },
    { text: '말', start: 10.2, end: 10.4 },
    { text: '말', start: 10.2, end: 10.5 },
    { text: '말', start: 12.25, end: 12.3 },
  ]);
  for (const bad of [
    [-1.01, 0],
    [2.31, 2.4],
    [1, 0.5],
    [Number.NaN, 1],
  ] as [number, number][]) {
    expect(resolve([0, 0.1], bad), String(bad)).toBeNull();
  }
  expect(resolve([0.5, 0.6], [0.4, 0.7])).toBeNull();
});

test('cues match a line only when they hold exactly its words', () => {
  const words = (text: string) => text.split(' ').map((word) => ({ text: word, start: 0, end: 1 }));
  expect(matchCueWords(['가\n나', '다'], words('가 나 다'))).toEqual([0, 2]);
  expect(matchCueWords(['가\n나', '다'], words('가 나 다 라'))).toBeNull();
  expect(matchCueWords(['가 나', '다 라'], words('가 나 다'))).toBeNull();
  expect(matchCueWords(['가나'], words('가 나'))).toBeNull();
  expect(matchCueWords(['가', ' '], words('가'))).toBeNull();
});

test('cues start with their words, within the lead and the shortest length', () => {
  const plan = (endSeconds: number, firstWordStarts: number[], maxLeadSeconds = 0.08) =>
    planWordCueWindows({
      startSeconds: 10,
      endSeconds,
      firstWordStarts,
      gapSeconds: 0.04,
      maxLeadSeconds,
    })?.map(({ start, end }) => [start, end].map((time) => Math.round(time * 1000) / 1000)) ?? null;
  expect(plan(13, [10.2, 11.5, 11.6])).toEqual([
    [10, 11.46],
    [11.5, 11.85],
    [11.89, 13],
  ]);
  expect(plan(12, [10.1, 11.7])).toEqual([
    [10, 11.61],
    [11.65, 12],
  ]);
  expect(plan(12, [10.1, 11.7], 0)).toBeNull();
  expect(plan(12, [10.1, 11.9])).toBeNull();
  expect(plan(10.3, [10])).toBeNull();
});
