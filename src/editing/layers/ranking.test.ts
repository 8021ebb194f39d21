import { expect, test } from 'vitest';
import type { Project } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import {
  fillRankingSlots,
  hereScene,
  type RankScene,
  type RankSlotBoard,
  rankingBoardProblem,
  rankingCommands,
} from './ranking.ts';

const scene = (key: string, start: number, end: number, score?: number): RankScene => ({
  key,
  kind: 'spoken',
  label: '',
  ranges: [{ start, end }],
  score,
});
const boardOf = (...scenes: (RankScene | undefined)[]): RankSlotBoard => ({
  count: scenes.length,
  slots: scenes.map((scene) => ({ scene })),
});
const keysOf = ({ slots }: RankSlotBoard) => slots.map((slot) => slot.scene?.key ?? '-').join('');
const [a, b, c] = [scene('a', 0, 2), scene('b', 3, 5, 1), scene('c', 6, 9, 5)];
const overB = scene('o', 4, 6, 0);

test('empty slots take the best scenes that share no time with the board', () => {
  const scenes = [a, b, overB, scene('x', 9, 9, 99), c];
  expect(keysOf(fillRankingSlots({ count: 5, slots: [] }, scenes))).toBe('cba--');
  expect(keysOf(fillRankingSlots(boardOf(overB, undefined, undefined), scenes))).toBe('oca');
});

test.each([
  ['missing', [3], boardOf(scene('x', 1, 1), a, undefined)],
  ['empty', [2], boardOf(a, scene('x', 1, 1), a)],
  ['same', [2, 4], boardOf(b, a, overB, a)],
  ['overlap', [1, 3], boardOf(b, a, overB)],
])('the problem %s comes before the later ones', (kind, ranks, board) => {
  expect(rankingBoardProblem(board)).toMatchObject({ kind, ranks });
});

test('the scene here is the sentence, a window of a long one, or a window where nothing is said', () => {
  const sentences = [
    { start: 1, end: 4, text: '가' },
    { start: 10, end: 60, text: '나' },
  ];
  const project = {
    source: { durationSeconds: 100 },
    transcript: { sentences, words: [] },
  } as unknown as Project;
  expect([2, 30, 500].map((time) => hereScene(project, time).key)).toEqual([
    'here:1-4',
    'here:27.85-36.25',
    'here:98-100',
  ]);
});

test('the clip counts down, each rank with its number for as long as its cut lasts', () => {
  const project = { ...sampleProject, clips: [], transcript: undefined };
  let ids = 0;
  const [clip] = edited(
    project,
    ...rankingCommands(project, boardOf(a, b, c), 'clip', () => `id${++ids}`),
  ).clips;
  expect(clip!.segments.map(({ sourceStart }) => sourceStart)).toEqual([5.85, 2.85, 0]);
  expect(clip!.design.layers).toMatchObject([
    { text: '3위', from: 0, to: 3.4 },
    { text: '2위', from: 3.4, to: 5.8 },
    { text: '1위', from: 5.8, to: 8.05 },
  ]);
});
