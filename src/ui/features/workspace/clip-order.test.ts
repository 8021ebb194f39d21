import { expect, test } from 'vitest';
import type { Clip } from '#shared/project/project-types.ts';
import { createExportWatch, sortClipList } from './clip-order.ts';

const clip = (id: string, seconds: number, more: Partial<Clip>): Clip => ({
  id,
  title: id,
  hook: '',
  design: {},
  segments: [{ id, sourceStart: 0, sourceEnd: seconds, captions: [], boundaryEditedByUser: false }],
  ...more,
});
const CLIPS = [
  clip('a', 20, {}),
  clip('b', 10, { pick: { score: 0 }, exportedAt: 'monday' }),
  clip('c', 20, { pick: { score: 80 }, exportedAt: 'monday' }),
  clip('d', 30, {}),
];

test.each([
  ['score', 'all', 'cbad'],
  ['short', 'all', 'bacd'],
  ['long', 'all', 'dacb'],
  ['made', 'done', 'ab'],
  ['made', 'todo', 'acd'],
] as const)('by %s, %s: the open clip stays, and an edited one is not done', (sort, filter, expected) => {
  const listed = sortClipList(CLIPS, sort, filter, 'a', new Set(['c']));
  expect(listed.map(({ id }) => id).join('')).toBe(expected);
});

test('a clip counts as changed from an edit until it is undone or exported again', () => {
  const changedIds = createExportWatch();
  const exported = CLIPS[1]!;
  const edited = { ...exported, design: { speed: 2 } };
  const states = [exported, edited, exported, edited, { ...edited, exportedAt: 'tuesday' }];
  expect(states.map((state) => changedIds([state]).size)).toEqual([0, 1, 0, 1, 0]);
});
