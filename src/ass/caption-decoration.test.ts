import { expect, test } from 'vitest';
import { readPayload } from '#shared/render/read-payload.ts';
import {
  buildCaptionDecorationTags,
  captionAnchor,
  decorateLayerText,
  decorationLayers,
} from './caption-decoration.ts';

const build = (shadow: unknown, outlines?: unknown, borderStyle = 1) => {
  const { captionShadow, captionOutlines } = readPayload({
    captionShadow: shadow,
    captionOutlines: outlines,
  });
  return buildCaptionDecorationTags({ shadow: captionShadow, outlines: captionOutlines, borderStyle });
};

const SHADOW = { depth: 4, angle: 45, blur: 2, color: 'ink' };
const RINGS = [
  { width: 3, color: 'white' },
  { width: 9, color: 'white' },
  { width: 2, color: ' ink ' },
  { width: 2, color: 'red' },
  { width: '1.5', color: '#FF0000' },
  { width: 1, color: 'green' },
];

test('rings become copies from the outermost inwards, and only the caption itself casts the shadow', () => {
  expect(decorationLayers(build(SHADOW, RINGS))).toEqual([
    { tags: '\\bord6.5\\3a&H00&\\3c&H0000FF&\\shad0', outline: { width: 6.5, color: '&H0000FF&' } },
    { tags: '\\bord5\\3a&H00&\\3c&H281C14&\\shad0', outline: { width: 5, color: '&H281C14&' } },
    {
      tags: '\\xshad2.8\\yshad2.8\\4a&H00&\\4c&H281C14&\\blur2\\bord3\\3a&H00&\\3c&HFFFFFF&',
      outline: { width: 3, color: '&HFFFFFF&' },
    },
  ]);
});

test('shadows that cannot be read are dropped, not clamped', () => {
  const ink = '\\4a&H00&\\4c&H281C14&';
  const cases: [object, string][] = [
    [{ depth: '4', angle: 180 }, `\\xshad-4\\yshad0${ink}`],
    [{ angle: 270 }, `\\xshad0\\yshad-4${ink}`],
    [{ angle: null, blur: 0.04 }, `\\xshad4\\yshad0${ink}\\blur0`],
    [{ angle: 0, blur: 25 }, `\\xshad4\\yshad0${ink}`],
    [{ depth: 0 }, ''],
    [{ depth: 41 }, ''],
    [{ angle: undefined }, ''],
    [{ color: 'red' }, ''],
  ];
  for (const [change, expected] of cases) {
    expect(build({ ...SHADOW, blur: 0, ...change }).prefixTags).toBe(expected);
  }
});

test('a boxed caption keeps its shadow but says that rings are not possible', () => {
  const boxed = build(SHADOW, RINGS, 3);
  expect(boxed).toEqual({ ...build(SHADOW), warnings: ['outlines-unavailable'] });
  expect(build(SHADOW, [], 3).warnings).toEqual([]);
});

test('decoration survives the reset after an emphasised word; without decoration the text is untouched', () => {
  const text = '{\\fad(18,28)}{\\c&H00F5FF&}강조{\\rDefault\\fscx103} 다음{\\r}';
  const layer = { tags: '\\bord5', outline: null };
  expect(decorateLayerText(layer, text)).toBe(
    '{\\bord5}{\\fad(18,28)}{\\c&H00F5FF&}강조{\\rDefault\\bord5\\fscx103} 다음{\\r\\bord5}',
  );
  // The caption's own blur would override that of the shadow.
  expect(decorateLayerText({ ...layer, tags: '\\blur4' }, '{\\fscx103\\blur0.35}글')).toBe(
    '{\\blur4}{\\fscx103\\blur4}글',
  );
  const ring = { tags: '\\blur4\\bord3', outline: { width: 3, color: '&HFFFFFF&' } };
  expect(decorateLayerText(ring, '{\\blur0.35}글')).toBe('{\\blur4\\bord3}{\\blur0.35}글');
  const [only, ...more] = decorationLayers(build(undefined, 'no list'));
  expect(more).toEqual([]);
  expect(decorateLayerText(only!, text)).toBe(text);
});

test('the anchor is where libass draws the caption from', () => {
  const margins = { marginL: 60, marginR: 100, marginV: 120 };
  const cases: [number, number, number][] = [
    [2, 520, 1800],
    [7, 60, 120],
    [6, 980, 960],
    [0, 520, 1800],
    [10, 520, 1800],
  ];
  for (const [alignment, x, y] of cases) expect(captionAnchor({ alignment, ...margins })).toEqual({ x, y });
});
