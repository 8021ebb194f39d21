/*
 * Checks reading typed speeds and stepping through them, both at the limits and between them.
 */
import { expect, test } from 'vitest';
import { nextSpeed, readSpeed } from './speeds.ts';

test('typed speeds come onto the grid and into range', () => {
  const cases: [string, ReturnType<typeof readSpeed>][] = [
    ['3', { speed: 2, wasOutside: true }],
    ['1.37', { speed: 1.35, wasOutside: false }],
    [' 1,5배', { speed: 1.5, wasOutside: false }],
    ['빠르게', null],
    ['', null],
  ];
  for (const [text, read] of cases) expect([text, readSpeed(text)]).toEqual([text, read]);
  // A small step up is 1.1 + 0.05, a big one down is 1.1 − 0.25, and 2 can't go higher.
  expect([nextSpeed(1.1, 1, false), nextSpeed(1.1, -1, true), nextSpeed(2, 1, false)]).toEqual([
    1.15, 0.85, 2,
  ]);
});
