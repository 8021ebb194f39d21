/*
 * Checks that the clock with tenths and the one without agree after rounding, and how lengths are
 * worded.
 */
import { expect, test } from 'vitest';
import { clockText, durationText, tenthsText } from './time-text.ts';

test.each([
  [22.97, '0:23', '0:23.0'],
  [24.94, '0:24', '0:24.9'],
  [59.96, '1:00', '1:00.0'],
  [3599.98, '1:00:00', '1:00:00.0'],
])('%d s are the same moment on every clock', (seconds, clock, tenths) => {
  // 59.96 s rounds to 600 tenths first, so both clocks move on to 1:00 together.
  expect([clockText(seconds), tenthsText(seconds)]).toEqual([clock, tenths]);
});

test('a length is told in words', () => {
  const told = {
    5: '5초',
    5.26: '5.3초',
    59.98: '1분',
    65.4: '1분 5초',
    3600: '1시간',
    7325: '2시간 2분 5초',
  };
  for (const [seconds, text] of Object.entries(told)) expect(durationText(Number(seconds))).toBe(text);
});
