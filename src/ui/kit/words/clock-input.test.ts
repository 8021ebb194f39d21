import { expect, test } from 'vitest';
import { parseClock } from './clock-input.ts';

test('a typed time is read as a clock, as seconds or as spoken', () => {
  const typed = {
    '83': 83,
    '1:23.5': 83.5,
    '1:02:03': 3723,
    '1분 30초': 90,
    '2분': 120,
    '１：３０': 90,
    '': null,
    '-3': null,
    '1:': null,
    끝: null,
  };
  for (const [text, seconds] of Object.entries(typed)) expect(parseClock(text), text).toBe(seconds);
});
