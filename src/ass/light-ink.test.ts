import { expect, test } from 'vitest';
import { contrastRatio, readableKeywords, readableOnLight } from './light-ink.ts';

const WHITE_CANVAS = '#F7F7F5';

test('palette colours get darker until they read, and only yellow changes its hue', () => {
  const cases: [string, string, string][] = [
    ['#FFF500', WHITE_CANVAS, '#D67200'],
    ['#67E8F9', WHITE_CANVAS, '#0799AC'],
    ['#FF9F1C', WHITE_CANVAS, '#C97400'],
    ['#32F077', WHITE_CANVAS, '#0B9C40'],
    ['#FFFFFF', WHITE_CANVAS, '#8F8F8F'],
    ['#67E8F9', '#EFE9DD', '#0690A2'],
    ['#fff500', '#000000', '#fff500'],
    ['#333333', '#000000', '#1a1a1a'],
  ];
  for (const [color, canvas, expected] of cases) expect(readableOnLight(color, canvas)).toBe(expected);
});

test('what reads already, or is no colour, comes back as it was', () => {
  for (const color of ['#e4572e', 'yellow', '&H0000F5FF']) {
    expect(readableOnLight(color, WHITE_CANVAS)).toBe(color);
  }
  expect(readableOnLight('#fff', 'white')).toBe('#fff');
  expect(contrastRatio('#fff', '#000')).toBe(21);
  expect(contrastRatio('white', '#000')).toBeNaN();
});

test('only keywords whose colour changes are replaced', () => {
  const resolve = (color: string) => (color === 'yellow' ? '#FFF500' : color === 'ink' ? '#141C28' : null);
  const ink = { text: '하늘', color: 'ink' };
  const yellow = { text: '바다', color: 'yellow' };
  const list = [ink, yellow];
  expect(readableKeywords(list, WHITE_CANVAS, resolve)).toEqual([ink, { ...yellow, color: '#D67200' }]);
  expect(readableKeywords(list, WHITE_CANVAS, resolve)![0]).toBe(ink);
  expect(readableKeywords(list, WHITE_CANVAS, resolve, (keyword) => keyword === yellow)).toBe(list);
});
