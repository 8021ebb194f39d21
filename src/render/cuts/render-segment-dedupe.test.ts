import { expect, test } from 'vitest';
import {
  areDuplicateRenderSegments,
  dedupeParentSegments,
  dedupeRenderSegments,
} from './render-segment-dedupe.ts';

const cut = (startSeconds: number, endSeconds: number, id = '', more = {}) => ({
  id,
  startSeconds,
  endSeconds,
  ...more,
});

test('which cuts are the same passage', () => {
  const cases: [ReturnType<typeof cut>, ReturnType<typeof cut>, boolean][] = [
    [cut(10, 20), cut(12, 21), true],
    [cut(10, 12), cut(11, 13), true],
    [cut(10, 30), cut(25, 40), false],
    [cut(10, 20, 'h12'), cut(50, 60, 'h12'), true],
    [cut(10, 20, 'segment-1'), cut(50, 60, 'segment-1'), false],
    [cut(10, 20), cut(10, 20, '', { coldOpen: true }), false],
    [cut(10, 20, '', { repeat: true }), cut(10, 20), false],
  ];
  for (const [one, other, same] of cases) expect(areDuplicateRenderSegments(one, other)).toBe(same);
});

test('splitting a short cut loses nothing; the same passage given twice is played once', () => {
  const halves = [cut(10, 11, 'a'), cut(11, 12, 'b')];
  expect(dedupeParentSegments(halves)).toEqual(halves);
  const retimed = [cut(10, 11.1, 'a'), cut(11, 12, 'b')];
  expect(dedupeParentSegments(retimed)).toEqual(retimed);
  expect(dedupeParentSegments([cut(10, 11), cut(11, 12)])).toHaveLength(1);
  expect(dedupeParentSegments([cut(10, 20, 'a'), cut(12, 21, 'b'), cut(40, 50, 'c')])).toEqual([
    cut(10, 20, 'a'),
    cut(40, 50, 'c'),
  ]);
  const pieces = [cut(10, 11, 'a-cue-1'), cut(11, 12, 'a-cue-2')];
  expect(dedupeRenderSegments([...pieces, { ...pieces[0]! }])).toEqual(pieces);
});
