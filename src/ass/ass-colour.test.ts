import { expect, test } from 'vitest';
import type { Color } from '#shared/project/project-types.ts';
import {
  assColorHex,
  boxColor,
  canvasName,
  getAssColor,
  getAssOverrideColor,
  getBackgroundAssColor,
  getCanvasBackgroundColor,
  hexToAssColor,
  isDarkTextColor,
  isLightCanvasBackground,
  normalizeHexColor,
  styleColor,
  titleCardBackground,
} from './ass-colour.ts';

test('hex colours turn round for the document and back again', () => {
  for (const [value, expected] of [
    [' #ff8800 ', '&H000088FF'],
    ['ff8800', '&H000088FF'],
    ['#abc', '&H00CCBBAA'],
    ['#abcd', null],
  ] as const) {
    expect(hexToAssColor(value)).toBe(expected);
  }
  expect(assColorHex(getAssOverrideColor('#ff8800'))).toBe('#FF8800');
  expect(assColorHex('&H00281C14')).toBe('#141C28');
  expect(assColorHex('&H0281C14')).toBeNull();
  expect(normalizeHexColor(' #abc')).toBeNull();
});

test('only a colour that must be there falls back to green', () => {
  for (const value of ['red', '', undefined, 'constructor']) {
    expect(getAssColor(value)).toBe('&H0077F032');
    expect(styleColor(value)).toBeNull();
    expect(boxColor(value as Color, 'strong')).toBeNull();
  }
});

test('backgrounds carry their strength as transparency', () => {
  const cases: [Parameters<typeof getBackgroundAssColor>[0], string][] = [
    [0, '&HFF000000'],
    [50, '&H80000000'],
    [undefined, '&H88000000'],
    ['light', '&HBB000000'],
  ];
  for (const [strength, expected] of cases) expect(getBackgroundAssColor(strength)).toBe(expected);
  expect(boxColor('yellow', 'normal')).toBe('&H8800F5FF');
});

test('the canvas knows names and hex colours, and which of them are light', () => {
  const cases: [string, string, string, boolean][] = [
    ['#FfF', '#FFFFFF', '0xffffff', true],
    ['ff8800', 'black', '0x000000', false],
    ['ivory', 'ivory', '0xefe9dd', true],
    ['brand', 'brand', '0x1f5b6a', false],
    ['#808080', '#808080', '0x808080', false],
    ['#FFC0CB', '#FFC0CB', '0xffc0cb', true],
  ];
  for (const [value, name, color, light] of cases) {
    expect(canvasName(value)).toBe(name);
    expect(getCanvasBackgroundColor(value)).toBe(color);
    expect(isLightCanvasBackground(value)).toBe(light);
  }
});

test('dark title text never stands on a black card', () => {
  const dark = ['ink', '#141c28', '#3366cc'];
  const bright = ['#e4572e', '#808080', 'yellow', '141c28', undefined];
  expect([...dark, ...bright].filter(isDarkTextColor)).toEqual(dark);
  expect(titleCardBackground({ line1: 'A', line1Color: 'ink' }, 'navy')).toBe('0xf7f7f5');
  expect(titleCardBackground({ line2: 'A', line2Color: 'ink' }, 'ivory')).toBe('0xefe9dd');
  expect(titleCardBackground({ line1: 'A' }, 'ivory')).toBe('black');
  expect(titleCardBackground({ line1: '', line1Color: 'ink' }, 'ivory')).toBe('black');
});
