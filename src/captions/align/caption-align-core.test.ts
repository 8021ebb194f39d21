/*
 * Checks the alignment maths and the cutting of windows without a model, a worker or media. The
 * forced alignment is compared with a brute-force search over every possible path, on small random
 * inputs. The remaining tests use fixed tables for target building, range merging and sentence
 * windows.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { jobWords, mergeRanges, sentenceWindows } from './align-windows.ts';
import { buildTargets, forcedAlign, logSoftmax } from './caption-align-core.ts';

const CLASSES = 3;
const BLANK = 0;
/**
 * Drops blanks and repeats, as CTC reads a path: 1,1,0,1 spells 1,1, while 1,1,1 spells a single
 * 1.
 */
const spelling = (path: readonly number[]) =>
  path.filter((token, frame) => token !== BLANK && token !== path[frame - 1]).join();

test('the alignment is the best of all paths that spell the targets, counted out one by one', () => {
  const frame = fc.array(fc.integer({ min: -40, max: 40 }), { minLength: CLASSES, maxLength: CLASSES });
  // At most 7 frames of 3 classes make 2187 paths, few enough to list for each run.
  const sounds = fc.array(frame, { minLength: 1, maxLength: 7 });
  const texts = fc.array(fc.constantFrom(1, 2), { minLength: 1, maxLength: 4 });
  const judge = (logits: number[][], targets: number[]) => {
    const frames = logits.length;
    const logProbs = logSoftmax(
      Float32Array.from(logits.flat(), (logit) => logit / 10),
      frames,
      CLASSES,
    );
    const scoreOf = (path: number[]) =>
      path.reduce((sum, token, at) => sum + logProbs[at * CLASSES + token]!, 0);
    // Counts in base 3 with one digit per frame. For 3 frames, number 5 becomes 012, the path 0,
    // 1, 2.
    const all = Array.from({ length: CLASSES ** frames }, (_, number) =>
      [...number.toString(CLASSES).padStart(frames, '0')].map(Number),
    );
    // The probabilities of all paths add up to 1 only if logSoftmax is right and no path is
    // missing.
    expect(all.reduce((sum, path) => sum + Math.exp(scoreOf(path)), 0)).toBeCloseTo(1, 4);
    const fitting = all.filter((path) => spelling(path) === targets.join());
    const align = () => [...forcedAlign(logProbs, frames, CLASSES, targets, BLANK).path];
    // Equal neighbours need a blank between them, so 1,1 fits no path of 2 frames although the
    // count of targets alone would pass.
    if (fitting.length === 0)
      return void expect(align).toThrow(/^frames \(\d\) < targets|^alignment impossible/);
    // Several paths can tie for the best score, so spelling and score are compared and not the
    // path itself.
    expect(spelling(align())).toBe(targets.join());
    expect(scoreOf(align())).toBeCloseTo(Math.max(...fitting.map(scoreOf)), 9);
  };
  fc.assert(fc.property(sounds, texts, judge), { numRuns: 300 });
});

test('characters that the model doesn’t know are left out, and a word of only such leaves no separator', () => {
  const { tokens, owner, words } = buildTargets(['“가나,”', '2026', '…', '가x나'], { 가: 1, 나: 2, '|': 9 });
  expect([tokens, owner]).toEqual([
    [1, 2, 9, 1, 2],
    [0, 0, -1, 3, 3],
  ]);
  // Both fields are joined, so 0/42026 means 0 of 4 characters known, followed by the unknown
  // 2026.
  expect(words.map((word) => word.alignedChars + word.unknownChars)).toEqual([
    '2/2',
    '0/42026',
    '0/0',
    '2/3x',
  ]);
});

test('ranges get margins, join where they touch and end with the source', () => {
  // The order is mixed and two entries are malformed, which have to be dropped without an error.
  const ranges = [{ start: 5.9, end: 9.8 }, { start: 0.2, end: 5 }, { start: 'x', end: 3 }, null];
  expect(mergeRanges(ranges, 10)).toEqual([{ start: 0, end: 10 }]);
  expect(mergeRanges(ranges, 0)).toEqual([]);
});

// Each entry reads start-end:firstWord-lastWord. Joining stops where the window would get too
// long, where a word index is missing, or at a sentence that is left out. In the last row word 30
// is estimated at 100, before its sentence begins at 102, so the window opens at 99.5.
test.each([
  ['follow each other', '1-20:0-9 20-60:10-19', '0.5-60.5:0-19'],
  ['are too long together', '1-35:0-9 35-69:10-19', '0.5-35.5:0-9 34.5-69.5:10-19'],
  ['leave words out', '1-5:0-9 5-9:11-19', '0.5-5.5:0-9 4.5-9.5:11-19'],
  ['overlap', '1-5:0-9 5-9:5-12', '0.5-5.5:0-9'],
  ['hold one that is too long', '1-2:0-1 2-72:2-9 72-73:10-19', '0.5-2.5:0-1 71.5-73.5:10-19'],
  ['begin after their first word', '102-104:30-31', '99.5-104.5:30-31'],
])('windows of sentences that %s', (_, given, wanted) => {
  const sentences = given.split(' ').map((text) => {
    const [start, end, wordStart, wordEnd] = text.split(/[-:]/).map(Number);
    return { start, end, wordStart, wordEnd };
  });
  const { windows } = sentenceWindows(sentences, jobWords([{ text: '가', start: 100, wordIndex: 30 }]), 0);
  expect(windows.map((one) => `${one.start}-${one.end}:${one.wordStart}-${one.wordEnd}`).join(' ')).toBe(
    wanted,
  );
});
