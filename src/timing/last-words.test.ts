import { expect, test } from 'vitest';
import { secondsAfterLastWord } from './last-words.ts';

const cut = (endSeconds: number, durationSeconds: number, lines: [number, number, number?][], rate = 1) => ({
  endSeconds,
  durationSeconds,
  rate,
  captions: lines.map(([startSeconds, end, lastWord]) => ({
    startSeconds,
    endSeconds: end,
    text: '말',
    ...(lastWord !== undefined && { words: [{ text: '말', from: 0, to: lastWord }] }),
  })),
});

const PAUSE = [{ startSeconds: 29, endSeconds: 31 }];

test.each([
  ['a line ends where its last word does', [cut(20, 10, [[1, 9.5, 8]])], [], 1],
  ['the word fills the cut', [cut(20, 10, [[1, 10, 9.4]])], [], 0],
  ['a pause begins before the time of the word ends', [cut(30, 5, [[1, 5]], 2)], PAUSE, 0.5],
  ['the last cut has no words', [cut(20, 10, [[1, 9.75]]), cut(50, 3, [])], [], 3.25],
  ['nobody speaks', [cut(20, 10, []), cut(50, 3, [])], [], 13],
])('%s', (_name, cuts, silences, seconds) => {
  expect(secondsAfterLastWord(cuts, silences)).toBeCloseTo(seconds);
});
