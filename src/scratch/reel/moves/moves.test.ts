/*
 * Tests the path of a movement from choice to expression: `motionPlan` computes the windows,
 * `pickMotion` chooses among movements by testing those windows, and `motionExpr` writes them out.
 * The expected numbers follow from the constants of these modules, so a change of a rate or limit
 * there shows up here.
 */
import { expect, test } from 'vitest';
import type { MoveId, WindowMove } from '#shared/scratch/shots.ts';
import { motionExpr } from './move-expr.ts';
import { type MoveSetting, motionPlan } from './move-plan.ts';
import { type MoveHistory, type PictureCut, pickMotion } from './pick-move.ts';

const CLOSE = { z: 1.5, cx: 0.4, cy: 0.6 };

// All cases last 2 seconds unless they say otherwise. In the last one the pan would reach 0.6 +
// 0.18 = 0.78, but at zoom 1.785 the centre can't pass 0.72.
test.each<[MoveId, Partial<MoveSetting>, object]>([
  ['in', {}, { z: [1, 1.08], cx: [0.5, 0.5] }],
  ['out', { focus: { x: 0.3, y: 2 } }, { z: [1.1, 1], cx: [0.3, 0.5], cy: [1, 0.5] }],
  ['focus', {}, { z: [1, 1.25], cy: [0.5, 0.4] }],
  ['punch', {}, { z: [1, 1.05], punchAt: 0.15 }],
  ['pan-rl', {}, { z: [1.18, 1.18], cx: [0.576, 0.424] }],
  ['rise', { base: CLOSE }, { z: [1.785, 1.785], cx: [0.4, 0.4], cy: [0.72, 0.42], settle: 0.03 }],
])('the windows of %s', (id, setting, plan) => {
  expect(motionPlan(id, { seconds: 2, ...setting })).toMatchObject(plan);
});

const LOGO = { x: 0.05, y: 0.45, w: 0.2, h: 0.1 };

// With 10 cuts a movement may occur 3 times, which rules out `pan-lr` once it has 3 uses. For the
// logo, both pans cut through its left part at one end, while `in` approaches it and keeps it
// whole.
test.each<[string, Partial<PictureCut>, Partial<MoveHistory>, MoveId, boolean]>([
  ['a panorama pans', { aspect: 3 }, {}, 'pan-lr', false],
  [
    'a long strip scrolls, without a knock',
    { kind: 'detail', aspect: 0.3, role: 'offer' },
    {},
    'scroll',
    false,
  ],
  ['no pan follows a pan', {}, { prev: 'pan-rl' }, 'in', false],
  ['equal choices take turns', { role: 'offer' }, { seed: 2 }, 'in', true],
  ['the least used wins', {}, { counts: { 'pan-lr': 1, in: 1 } }, 'pan-rl', false],
  ['a move has its share only', { aspect: 3 }, { counts: { 'pan-lr': 3, 'pan-rl': 2 } }, 'pan-rl', false],
  ['a product opens with a punch', { kind: 'product', role: 'hook' }, {}, 'punch', false],
  ['the end steps back', { role: 'cta' }, {}, 'out', false],
  ['no window halves a logo', { boxes: [LOGO] }, {}, 'in', false],
  ['something moves when nothing fits', { aspect: 3 }, { prev: 'pan-lr' }, 'in', false],
])('%s', (_, cut, history, id, punch) => {
  const picked = pickMotion(
    { aspect: 1, seconds: 2, ...cut },
    { counts: {}, total: 10, seed: 0, ...history },
  );
  expect(picked).toMatchObject({ id, punch });
});

test('a punch knocks and falls back, and the window never leaves the picture', () => {
  const move: WindowMove = { id: 'in', z: [1.2, 1.2], cx: [0, 1], cy: [0.5, 0.5], punchAt: 0.2 };
  const { z, x } = motionExpr(move, 60);
  // The expressions use only arithmetic and `abs`, so they're also valid JavaScript and can be
  // evaluated without ffmpeg.
  const resultOf = (expr: string, on: number, zoom = 1): number =>
    new Function('on', 'zoom', 'iw', 'abs', `return ${expr}`)(on, zoom, 1200, Math.abs);
  // The punch starts on frame 6, peaks 5 frames later at 1.2 + 0.15, and has fallen back by frame
  // 20 to the 0.03 that stays.
  expect([6, 11, 20, 59].map((on) => resultOf(z, on).toFixed(2))).toEqual(['1.20', '1.35', '1.23', '1.23']);
  expect([0, 59].map((on) => Math.round(resultOf(x, on, 1.2)))).toEqual([0, 200]);
  expect(z + x).not.toContain(',');
});
