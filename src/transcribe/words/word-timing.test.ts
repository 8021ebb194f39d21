import { expect, test } from 'vitest';
import type { RetimeWord } from '../types.ts';
import {
  findRepairWindows,
  longestNonDecreasing,
  type Patch,
  pairWords,
  repeatLoopMask,
  retimeWithRepair,
  retimeWords,
  type TimedWord,
} from './word-timing.ts';

/**
 * Reads words written as "word@second", each half a second long. Without a second, a word comes one second after the
 * one before it.
 */
function heard(text: string): TimedWord[] {
  let clock = -1;
  return text.split(' ').map((item) => {
    const [word = '', second] = item.split('@');
    clock = second === undefined ? clock + 1 : Number(second);
    return { text: word, start: clock, end: clock + 0.5 };
  });
}
const words = (text: string): RetimeWord[] =>
  heard(text).map((word, place) => ({ index: place + 100, ...word }));
const startsOf = (...args: Parameters<typeof retimeWords>) =>
  retimeWords(...args).words.map(({ start }) => start);

test('words find their partner by text, also behind words that only one hearing has', () => {
  const far = Array.from({ length: 70 }, (_, place) => `w${place}@0.${place}`).join(' ');
  const cases = [
    ['A, b C d e', 'a. c d e', [0, -1, 1, 2, 3]],
    // The differing words count as one word that was recognised differently.
    ['a b c d e', 'a x c d e', [0, -1, 2, 3, 4]],
    // Skipping words of the first list is preferred over skipping those of the second.
    ['a b c x b c', 'b c x a b c', [-1, 0, 1, 2, 4, 5]],
    ['… a', '… a', [-1, 1]],
    ['a@0 b@11', 'a@10 b@0.5', [0, -1]],
    // Far ahead, a match only counts when all following words agree.
    [`${far} end@0 x@0`, 'end@0 y@0', Array(72).fill(-1)],
    [`${far} end@0 x@0`, 'end@0 x@0', [...Array(70).fill(-1), 0, 1]],
  ] as const;
  for (const [base, timed, pairs] of cases) expect(pairWords(heard(base), heard(timed))).toEqual(pairs);
});

test('measured words move to their times, the others between them', () => {
  const result = retimeWords(words('a b c d e f'), heard('a@10 d@13 e@14'));
  expect(result.words).toEqual([
    { index: 100, start: 9.86, end: 10.36 },
    { index: 101, start: 10.86, end: 11.46 },
    { index: 102, start: 11.86, end: 12.46 },
    { index: 103, start: 12.86, end: 13.36 },
    { index: 104, start: 13.86, end: 14.36 },
    { index: 105, start: 14.86, end: 15.46 },
  ]);
  expect(result).toMatchObject({ matched: 3, total: 6, repaired: 0, patchedRanges: [] });
  // A word before a pause stays near the one before it.
  expect(startsOf(words('a b c@5 d'), heard('c@6 d@7'))).toEqual([0.86, 2.021, 5.86, 6.86]);
  expect(startsOf(words('a b'), [])).toEqual([0, 0.86]);
  expect(retimeWords([], heard('a'))).toMatchObject({ words: [], matched: 0, total: 0 });
});

test('a stretch that was left out is found, with the words around it', () => {
  const windowsOf = (base: string, timed: string) => findRepairWindows(words(base), heard(timed));
  const [a, b] = ['a b c d e', 'v w x y z'];
  expect(windowsOf(`${a} 1 2 3 4 ${b}`, `${a} v@9 w x y z`)).toEqual([
    { from: 3, to: 10, start: 1.5, end: 12 },
  ]);
  // Three missing words in less than two seconds are too few to transcribe again.
  expect(windowsOf(`${a} 1@5 2@5.5 3@6 ${b}`, `${a} v@7 w x y z`)).toEqual([]);
  expect(windowsOf(`${a} 1@5 2@5.5 3@6.5 ${b}`, `${a} v@7 w x y z`)).toHaveLength(1);
  expect(windowsOf(a, 'q')).toEqual([{ from: 0, to: 4, start: 0, end: 6.5 }]);
  expect(windowsOf('a b c@50 d@100', 'q')).toEqual([]);
});

test('hearing again has a budget, of which later and shorter stretches may use the rest', () => {
  /** Makes holes of the given seconds. In each, four words exist only in the first transcription. */
  const windowsFor = (holes: readonly number[]) => {
    let clock = 0;
    const lines = [...holes, 0].map((length, hole) => {
      const at = clock;
      clock += length + 1;
      const both = ['a', 'b', 'c', 'd', 'e', 'f'].map((word, place) => `${word}${hole}@${at + place / 10}`);
      const lost = ['w', 'x', 'y', 'z'].map((word) => `${word}${hole}@${at + 0.8}`);
      return { both, all: length > 0 ? [...both, ...lost] : both };
    });
    const textOf = (side: 'both' | 'all') => lines.flatMap((line) => line[side]).join(' ');
    return findRepairWindows(words(textOf('all')), heard(textOf('both'))).map(({ start, end }) =>
      Math.round(end - start),
    );
  };
  expect(windowsFor(Array(20).fill(5))).toHaveLength(8);
  expect(windowsFor([70, 70, 70, 70, 20])).toEqual([72, 72, 72, 22]);
});

test('what was heard again fills the stretch, unless it contradicts the words around it', async () => {
  const base = words('a b c 1 2 3 4 d e f');
  const timed = heard('a@0 b@1 c@2 d@10 e@11 f@12');
  const heardAgain = (offset: number) => heard(`a@${offset} b c 1@4 2 3 4 d@10 e f@${12 - offset}`);
  const retimed = (offset: number) =>
    retimeWithRepair({
      words: base,
      timed,
      rerun: async (window) => {
        expect(window).toEqual({ start: 0, end: 13 });
        return heardAgain(offset);
      },
    });
  expect(await retimed(0.4)).toMatchObject({
    matched: 10,
    repaired: 4,
    patchedRanges: [{ from: 1, to: 8 }],
    windows: 1,
  });
  expect(await retimed(0.6)).toMatchObject({ matched: 6, repaired: 0, patchedRanges: [], windows: 1 });
  await expect(
    retimeWithRepair({ words: base, timed, rerun: () => Promise.reject(new Error('cancelled')) }),
  ).rejects.toThrow('cancelled');
  expect(await retimeWithRepair({ words: base, timed, rerun: async () => null })).toMatchObject({
    matched: 6,
  });
});

test('words that were heard again keep their order in time', () => {
  const chain = (times: readonly number[]) => longestNonDecreasing(times, (time) => time);
  expect(chain([51, 50.5, 52])).toEqual([50.5, 52]);
  expect(chain([3, 1, 1, 2, 0])).toEqual([1, 1, 2]);

  const patch = (timed: TimedWord[]): Patch => ({ from: 1, to: 3, start: 49, end: 54, timed });
  const base = words('a@49 p@50 q@51 r@52 z@54');
  const again = heard('p@51 q@50.5 r@52');
  expect(startsOf(base, heard('a@49 z@54'), [patch(again)])).toEqual([48.86, 49.61, 50.36, 51.86, 53.86]);
  // The first word falls back to its old partner, which then blocks the second word.
  const known = retimeWords(base, heard('a@49 p@50.8 z@54'), [patch(again)]);
  expect(known).toMatchObject({ matched: 4, repaired: 1 });
  expect(known.words.map(({ start }) => start)).toEqual([48.86, 50.66, 51.26, 51.86, 53.86]);
});

test('a phrase that is repeated three times in a row is a loop', () => {
  const loopsIn = (text: string) =>
    repeatLoopMask(heard(text))
      .map((isLoop) => (isLoop ? 'x' : '-'))
      .join('');
  const nine = '1 2 3 4 5 6 7 8 9';
  const cases = [
    ['a b b. B c', '-xxx-'],
    ['a b b c', '----'],
    ['a b a b a b a', 'xxxxxx-'],
    ['a b a b', '----'],
    ['a a … a', '----'],
    [`${nine} ${nine} ${nine}`, '-'.repeat(27)],
  ] as const;
  expect(cases.map(([text]) => loopsIn(text))).toEqual(cases.map(([, mask]) => mask));
});
