import { expect, test } from 'vitest';
import { chunkPlan, mergeChunkWords } from './retime-chunks.ts';

const span = (start: number, end: number) => ({ start, end });
const word = (text: string, start: number) => ({ text, ...span(start, start + 0.5) });

test('long sources are planned in chunks whose words join without doubles', () => {
  const endsOf = (seconds: number, chunkSeconds?: number) =>
    chunkPlan(seconds, chunkSeconds).map(({ core }) => core.end);
  expect([1800, 1800.1, 1920].map((seconds) => endsOf(seconds))).toEqual([
    [],
    [600, 1200, 1800.1],
    [600, 1200, 1800, 1920],
  ]);
  expect(endsOf(10_800)).toHaveLength(18);
  expect(endsOf(10_800, Number.POSITIVE_INFINITY)).toEqual([]);
  expect(chunkPlan(1920)[1]?.hear).toEqual(span(590, 1210));
  const joined = (start: number) =>
    mergeChunkWords([[word('a', 599.8)], [word('A.', start), word('b', 500)]]);
  expect(joined(600.1)).toMatchObject([{ text: 'a' }, { text: 'b', start: 599.8, end: 599.8 }]);
  expect(joined(600.4)).toHaveLength(3);
});
