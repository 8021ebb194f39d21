import { expect, test } from 'vitest';
import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import { clipDigest } from '#shared/project/clip-digest.ts';
import type { Clip, Design, Project } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { changedClipIds, sortClipList } from './clip-order.ts';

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

test('a clip counts as changed from an edit until it is undone or exported again, also in a later run', () => {
  const exportOf = (project: Project) =>
    edited(project, {
      type: 'set-clip-exported',
      clipId: 'clip',
      exportedAt: 'monday',
      exportedDigest: clipDigest(project, 'clip')!,
    });
  const set = (project: Project, design: Design) =>
    edited(project, { type: 'set-design', clipId: 'clip', design });
  const reopened = (project: Project) => normalizeProject(JSON.parse(JSON.stringify(project)))!;
  const exported = exportOf(
    edited(sampleProject, { type: 'set-title', clipId: 'clip', title: { line2: '둘', line1: '하나' } }),
  );
  const faster = set(exported, { speed: 2 });
  const withOtherPicture = edited(exported, {
    type: 'set-source',
    source: { ...exported.source!, version: 'other' },
  });
  const states = [
    exported,
    reopened(exported),
    faster,
    reopened(faster),
    set(faster, { speed: 1 }),
    exportOf(faster),
    withOtherPicture,
    reopened(exportOf(withOtherPicture)),
  ];
  expect(states.map((state) => changedClipIds(state).size)).toEqual([0, 0, 1, 1, 0, 0, 1, 0]);
});
