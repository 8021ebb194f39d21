import { expect, test } from 'vitest';
import { SCENE_ROLES } from '#shared/scratch/plan.ts';
import type { ReelShot } from '#shared/scratch/shots.ts';
import { motionPlan } from '../moves/move-plan.ts';
import { reelPlan } from '../reel-plan.ts';
import { beatGrid, bgmTurn, sfxCues, snapToBeats } from './beats.ts';

const STEADY = Array.from({ length: 60 }, (_, beat) => beat);
const card = (frames: number, whip?: true): ReelShot => ({ kind: 'card', frames, whip });
const video = (frames: number): ReelShot => ({
  kind: 'video',
  path: '',
  clip: { start: 0, length: 2 },
  frames,
});

test('a mood takes turns with its tracks that have a beat, then its remote ones', () => {
  const catalog = [{ file: 'R', remote: true }, { file: 'A' }, { file: 'late' }, { file: 'B' }].map(
    (row) => ({ ...row, mood: '밝은' }),
  );
  const beats = { A: { hits: STEADY }, B: { hits: STEADY }, late: { hits: STEADY.slice(4) } };
  expect([0, 1, 2, 3].map((turn) => bgmTurn('밝은', catalog, turn, beats)?.file)).toEqual([
    'A',
    'B',
    'R',
    'A',
  ]);
  expect(bgmTurn('슬픈', catalog, 0, beats)).toBeNull();
  expect([beatGrid('R', 2, STEADY), beatGrid('R', 2, STEADY.slice(4)), beatGrid('R', 2)]).toEqual([
    [0, 1, 2, 3],
    [],
    [],
  ]);
});

test.each<[string, ReelShot[][], number[], number[], number]>([
  ['inside a scene', [[card(60), card(60)]], [2.3], [69, 51], 1],
  ['between scenes, a little', [[card(60)], [card(60)]], [2.1], [63, 57], 1],
  ['between scenes, not far', [[card(60)], [card(60)]], [2.3], [60, 60], 0],
  ['to the earlier of two beats', [[card(60), card(60)]], [1.8, 2.2], [54, 66], 1],
  ['never by a longer video', [[video(60), card(60)]], [2.3], [60, 60], 0],
  ['never to a flash', [[card(60), card(35)]], [2.3], [60, 35], 0],
  ['never to a long stare', [[card(60), card(84)]], [1.8], [60, 84], 0],
  ['without moving later cuts', [[card(60), card(60), card(60)]], [2.3, 4], [69, 51, 60], 2],
])('a cut goes to the beat %s', (_, planned, grid, frames, onBeat) => {
  const snapped = snapToBeats(planned, grid);
  expect(snapped.cuts.flat().map((shot) => shot.frames)).toEqual(frames);
  expect(snapped.onBeat).toBe(onBeat);
});

test('of too many sounds the punch, the whips and the first role changes stay', () => {
  const motion = motionPlan('in', { seconds: 2, punchAt: 0.25 });
  const opening: ReelShot = { kind: 'picture', path: '', fit: 'cover', motion, frames: 60 };
  const cuts = [[opening], ...[1, 2, 3, 4, 5, 6, 7].map((index) => [card(60, index % 3 === 1 || undefined)])];
  const plan = reelPlan(cuts.map(() => ({ voiceSeconds: 1.7 })));
  expect(
    sfxCues({ cuts, roles: [...SCENE_ROLES, 'hook'], plan }).map(({ sound, at }) => `${sound} ${at}`),
  ).toEqual([
    ...['pop 0.25', 'trans-swoosh 1.88', 'whoosh-high 3.92'],
    ...['whoosh-high 5.92', 'trans-swoosh 7.88', 'trans-swoosh 13.88'],
  ]);
});
