import { expect, test } from 'vitest';
import type { WordTimeSource } from '#shared/render/caption-types.ts';
import { buildWordTimingsFrom, tokenizeCueWords } from './word-timings.ts';

test('the tokens of a cue join to its text', () => {
  expect(
    tokenizeCueWords(' 안녕  하세요\n').map(({ text, from, to, word }) => [text, from, to, word]),
  ).toEqual([
    [' ', 0, 1, false],
    ['안녕', 1, 3, true],
    ['  ', 3, 5, false],
    ['하세요', 5, 8, true],
    ['\n', 8, 9, false],
  ]);
});

test('words take their times from one source that knows them all, else from their lengths', () => {
  const source = (label: WordTimeSource['label'], ...times: [number, number][]): WordTimeSource => ({
    label,
    lookupAlignedWord: (index) => times[index] && { start: times[index][0], end: times[index][1] },
  });
  const timed = (...sources: WordTimeSource[]) =>
    buildWordTimingsFrom('안녕\n하세요', 10, 15, sources).map((word) => [word.start, word.end, word.source]);
  expect(timed()).toEqual([
    [10, 12, 'proportional'],
    [12, 15, 'proportional'],
  ]);
  expect(timed(source('aligned', [9.8, 10.4]), source('transcript', [9.8, 10.4], [10.3, 11]))).toEqual([
    [10, 10.4, 'transcript'],
    [10.4, 11, 'transcript'],
  ]);
  expect(timed(source('aligned', [16, 17], [17, 18]))[1]).toEqual([15, 15, 'aligned']);
  expect(buildWordTimingsFrom('안녕', 10, 10, [source('aligned', [9, 10])])).toEqual([]);
});
