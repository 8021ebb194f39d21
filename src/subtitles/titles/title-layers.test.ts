import { expect, test } from 'vitest';
import type { TitleLookBase } from '#shared/render/caption-types.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import {
  shadowOffset,
  titleLayerPlan,
  titleLayersExtraOutline,
  titleLineLook,
  titleLookExtent,
  titleUnderStyleLines,
} from './title-layers.ts';

const base: TitleLookBase = {
  outlineColour: '&HAA000000',
  backColour: '&H88000000',
  borderStyle: 1,
  outline: 5,
  shadow: 4,
  boxed: false,
  boxFill: null,
  boxOutline: 18,
  plainOutline: 5,
  plainOutlineColour: '&HAA000000',
};
const boxedBase: TitleLookBase = { ...base, boxed: true, borderStyle: 3, outline: 18, boxFill: '&H00FFFFFF' };

const planOf = (title: object) =>
  titleLayerPlan(readPayload({ title: { mode: 'fixed', line1: '제목', ...title } }).title!);
const look = (title: object, on = base, line: 'line1' | 'line2' = 'line1') =>
  titleLineLook(line, on, planOf(title));
/** Returns suffix, outline, shadow and tags of each copy, and then the line's own outline and shadow. */
const layers = (title: object, on = base) => {
  const { under, outline, shadow } = look(title, on);
  return [
    ...under.map((layer) => [layer.suffix, layer.outline, layer.shadow, layer.tags]),
    [outline, shadow],
  ];
};

const RED = { color: '#ff0000', width: 6 };
const INK = { color: 'ink', width: 4 };

test('a title without such choices keeps the values it came with', () => {
  const nothing = {
    outline3: INK,
    glow: { color: 'red', width: 5 },
    shadowBlur: 0,
    shadow: { color: 'ink', depth: 4, angle: 45 },
  };
  expect(planOf(nothing)).toBeNull();
  expect(look(nothing)).toMatchObject({ outline: 5, shadow: 4, under: [] });
});

test('outlines, glow and shadow are stacked from the outside in', () => {
  expect(layers({ outline2: RED, outline3: INK })).toEqual([
    ['Edge2', 15, 4, ''],
    ['Edge', 11, 0, ''],
    [5, 0],
  ]);
  expect(layers({ glow: { color: 'cyan', width: 12 } })).toEqual([
    ['Glow', 17, 0, '\\blur10'],
    [5, 4],
  ]);
  expect(
    layers({
      outline2: RED,
      glow: { color: 'cyan', width: 1 },
      shadowBlur: 6,
      shadow: { color: 'ink', depth: 4, angle: 90 },
    }),
  ).toEqual([
    ['Shade', 11, 4, '\\xshad0\\yshad5.66\\blur6'],
    ['Glow', 12, 0, '\\blur2'],
    ['Edge', 11, 0, ''],
    [5, 0],
  ]);
  // libass draws no shadow for transparent text without an outline, and none with a depth of 0.
  expect(layers({ shadowBlur: 25 }, { ...base, plainOutline: 0 })[0]).toEqual(['Shade', 1, 4, '\\blur20']);
  expect(layers({ shadowBlur: 6 }, { ...base, shadow: 0 })).toEqual([[5, 0]]);
  expect([shadowOffset(4, 0), shadowOffset(3, 135), shadowOffset(4, 180)]).toEqual([
    { dx: 5.66, dy: 0 },
    { dx: -3, dy: 3 },
    { dx: -5.66, dy: 0 },
  ]);
});

test('a box on one line leaves the other with its outlines', () => {
  const choices = { boxOn: 'line2', line2BoxColor: 'yellow', outline2: RED };
  expect(look(choices, boxedBase, 'line2')).toMatchObject({ borderStyle: 3, outline: 18, under: [] });
  expect(look(choices, boxedBase, 'line2').outlineColour).toBe('&H0000F5FF');
  expect(look(choices, boxedBase)).toMatchObject({ borderStyle: 1, outline: 5, under: [{ suffix: 'Edge' }] });
  expect(look({ glow: RED }, boxedBase)).toMatchObject({ borderStyle: 3, outlineColour: '&H00FFFFFF' });
});

test('a look tells how much room it takes', () => {
  const choices = { outline2: { ...RED, width: 40 }, outline3: INK, glow: { color: 'cyan', width: 10 } };
  expect(titleLayersExtraOutline(planOf(choices))).toBe(44);
  // The outlines and the glow add up to 5 + 30 + 4 + 10 pixels, and the blur adds 8.
  expect(titleLookExtent(look(choices))).toBe(57);
  expect(titleLookExtent(look({}))).toBe(9);
});

test('under-layers are styles of their own, in the colours of the look', () => {
  const line = {
    font: 'Jua',
    size: 80,
    primary: '&H00FFFFFF',
    outlineColour: '',
    backColour: '',
    alignment: 8,
  };
  expect(titleUnderStyleLines('TitleMain', look({ glow: RED, outline2: INK }), line)).toEqual([
    'Style: TitleMainGlow,Jua,80,&HFF000000,&H000000FF,&H000000FF,&HFF000000,0,0,0,0,100,100,0,0,1,15,0,8,0,0,0,1',
    'Style: TitleMainEdge,Jua,80,&H00FFFFFF,&H000000FF,&H00281C14,&H88000000,0,0,0,0,100,100,0,0,1,9,4,8,0,0,0,1',
  ]);
});
