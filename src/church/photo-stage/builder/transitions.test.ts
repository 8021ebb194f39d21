import { expect, it } from 'vitest';
import type { TransitionId } from '../plan/stage-plan.ts';
import { THEME } from '../testing/plans.ts';
import { type TransitionOptions, transitionTweens } from './transitions.ts';

const keysOf = (side: string) => ['', '-text', '-zoom', '-card', '-light'].map((ending) => side + ending);
const LIGHT = 'b-light opacity 10+0.4, b-light opacity 10.6+0.4, b-light x 10+1';

it.each<[TransitionId, TransitionOptions, string]>([
  ['dissolve', {}, 'a opacity 10+0.6, a-text opacity 10+0.35, a-card y 10+1, b opacity 10+0.7'],
  ['dissolve', { textIn: true }, 'a opacity 10+0.35, a-card y 10+1, b opacity 10+0.25'],
  ['dissolve', { dip: true }, 'a opacity 10+0.5, b opacity 10.38+0.62'],
  ['dissolve', { swap: true, textIn: true, cutAt: 9 }, 'a opacity 10+0, b opacity 10+0, b-card y 10+1'],
  ['beat-cut', { swap: true }, 'a opacity 10+0, a-text opacity 10+0, b opacity 10+0, b-zoom scale 10+0.6'],
  ['soft-zoom', { swap: true }, 'a opacity 10+0.05, b opacity 10+0.1, b-zoom scale 10+1.4, b-card y 10+1'],
  [
    'soft-zoom',
    { quickOut: true },
    'a opacity 10+0.25, a-text opacity 10+0.35, a-zoom scale 10+1, a-card y 10+1, b opacity 10+0.7, b-zoom scale 10+1.4',
  ],
  [
    'card-rise',
    { textIn: true },
    'a opacity 10+0.2, a-text opacity 10+0.35, a-card y 10+1, b opacity 10+0.2, b-card y 10+1, b-card opacity 10+0.2',
  ],
  [
    'light-pass',
    {},
    `a opacity 10+0.55, a-text opacity 10+0.35, a-card y 10+1, b opacity 10.15+0.5, ${LIGHT}`,
  ],
])('times %s with %j', (id, options, expected) => {
  const tweens = transitionTweens(id, keysOf('a'), keysOf('b'), 10, 1, THEME, options);
  expect(tweens.map(({ key, prop, at, dur }) => `${key} ${prop} ${at}+${dur}`).join(', ')).toBe(expected);
});
