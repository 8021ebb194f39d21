import { expect, test } from 'vitest';
import { decimalText, finiteNumber, looseNumber, roundTo } from './numbers.ts';

test('loose values become numbers only when they are nothing else', () => {
  const cases: [unknown, number | null][] = [
    [1.5, 1.5],
    ['2.5', 2.5],
    ['', null],
    ['3px', null],
    [Number.NaN, null],
    [null, null],
    [true, null],
  ];
  for (const [value, expected] of cases) expect(finiteNumber(value)).toBe(expected);
});

test('settings that came as text count as the number they spell', () => {
  const cases: [unknown, number][] = [
    [' 2.5 ', 2.5],
    ['', 0],
    [null, 0],
    [true, 1],
    [undefined, Number.NaN],
    [[5], Number.NaN],
    ['3px', Number.NaN],
  ];
  for (const [value, expected] of cases) expect(looseNumber(value)).toBe(expected);
});

test('texts for ffmpeg hold no exponent and no negative zero', () => {
  const cases: [number, string][] = [
    [0.5, '0.5'],
    [5.5e-17, '0.000000000000000055'],
    [1e-25, '0'],
    [-1e-25, '0'],
    [-0, '0'],
    [12, '12'],
  ];
  for (const [value, expected] of cases) expect(decimalText(value)).toBe(expected);
  expect(Object.is(roundTo(-0.0001, 2), 0)).toBe(true);
});
