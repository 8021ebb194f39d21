/*
 * Checks how words are cut into chunks and how chunks with made-up prints are split into two
 * voices.
 */
import { expect, test } from 'vitest';
import { chunksOf } from './speech-chunks.ts';
import { voiceClusters } from './voice-clusters.ts';

test.each([
  ['a long one is split evenly', [0, 3.75], [0, 1.875, 1.875, 3.75]],
  ['words with a small gap are joined', [0, 1, 1.2, 3.7], [0, 3.7]],
  ['a short one joins the earlier of two that are as near', [0, 1, 1.5, 2, 2.5, 3.5], [0, 2, 2.5, 3.5]],
  ['a short one far from all is dropped', [0, 1, 2.5, 3], [0, 1]],
])('chunks: %s', (_name, edges, wanted) => {
  // Edges are read in pairs: [0, 1, 1.2, 3.7] means words at 0 to 1 and 1.2 to 3.7.
  const words = edges.flatMap((from, index) => (index % 2 ? [] : [{ from, to: edges[index + 1]! }]));
  expect(chunksOf(words).flatMap(({ from, to }) => [from, to])).toEqual(wanted);
});

/** Each letter is one second of speech. "a" and "b" are voices with this cosine, and "x" resembles neither. */
function clustersOf(said: string, cosine: number) {
  // All prints have length 1, so their dot products are cosines. "x" is equally far from both
  // voices and leaves a gap in the rows.
  const prints: Record<string, number[]> = {
    a: [1, 0, 0],
    b: [cosine, Math.sqrt(1 - cosine ** 2), 0],
    x: [0, 0, 1],
  };
  return voiceClusters([...said].map((voice, from) => ({ from, to: from + 1, print: prints[voice]! })));
}

test('two voices become rows, and whoever speaks first is A', () => {
  expect(clustersOf('bbbbxaaab', 0.1).speakers).toEqual([
    [0, 4, 'A'],
    [5, 8, 'B'],
    [8, 9, 'A'],
  ]);
  // 0.5996 is rounded to 0.6 before it is compared, which is just enough to return the chunks.
  expect(clustersOf('aaabbb', 0.5996)).toMatchObject({ speakers: null, sim: 0.6, chunks: { length: 6 } });
});

// Three of 16 seconds are a share of 0.1875, below the required 0.2.
test.each([
  ['one voice', 'aaaaaa', 0],
  ['too few chunks of the second', 'aaaabb', 0.3],
  ['too small a share', `${'a'.repeat(13)}bbb`, 0],
  ['neither apart nor close', 'aaabbb', 0.45],
])('no rows for %s', (_name, said, cosine) => {
  expect(clustersOf(said, cosine)).toEqual({ speakers: null });
});
