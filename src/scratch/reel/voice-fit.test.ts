import { expect, test } from 'vitest';
import { reelPlan } from './reel-plan.ts';
import { fitWithBase } from './voice-fit.ts';

test('scenes are whole frames long, never too short, and follow without a gap', () => {
  expect(reelPlan([1.5, 2, Number.NaN, 2.01].map((voiceSeconds) => ({ voiceSeconds })))).toEqual({
    scenes: [
      { start: 0, end: 1.8, voiceAt: 0.15 },
      { start: 1.8, end: 4.1, voiceAt: 1.95 },
      { start: 4.1, end: 5.9, voiceAt: 4.25 },
      { start: 5.9, end: 8.233, voiceAt: 6.05 },
    ],
    duration: 8.233,
  });
});

test.each([
  ['near enough', [10, 10, 10], 30, 1, 1, 0],
  ['a little long', [6, 7, 8, 9], 30, 1, 1.043, 0],
  ['far too long', [7, 8, 9, 10], 30, 1, 1.08, 0],
  ['short', [5, 6, 7, 8], 30, 1, 0.95, 0.34],
  ['near enough when slow', Array(12).fill(2), 30, 1, 0.95, 0],
  ['far too short', [4, 4, 4, 4], 30, 1, 0.95, 0.4],
  ['short after the base tempo', [10, 10, 10], 30, 1.2, 1.14, 0.4],
  ['of a length that is no choice', [10, 10, 10], 40, 1.2, 1.2, 0],
  ['with a base tempo out of range', [10, 10, 10], 30, 1.6, 1, 0],
  ['without a voice', [0, 0], 30, 1, 1, 0],
])('a reel that is %s', (_, voices, target, base, tempo, pad) => {
  expect(fitWithBase(voices, target, base)).toEqual({ tempo, pad });
});
