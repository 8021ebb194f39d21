import { expect, test } from 'vitest';
import type { TitleStyleOptions } from '#shared/render/caption-types.ts';
import { normalizeTitleDecor } from './text-decor.ts';
import {
  applyTitleLineSpacing,
  getCaptionAnchor,
  getTitleSizeScale,
  isWideTitlePlayRes,
  normalizeCaptionBackground,
  normalizeCaptionPositionY,
  normalizeLetterSpacing,
  normalizeOffsetPercent,
  normalizeTitleScale,
  titleHasBothLines,
  titleLineTexts,
  wideTitleAlignment,
} from './text-style.ts';

test('numbers of the look fields are read, rounded and held in range', () => {
  const cases: [(value: unknown) => unknown, [unknown, unknown][]][] = [
    [
      normalizeCaptionBackground,
      [
        ['card', 'card'],
        ['Card', 'none'],
      ],
    ],
    [
      normalizeLetterSpacing,
      [
        [12.5, 13],
        [-12.5, -10],
        [45, 30],
        ['abc', 0],
        ['7', 7],
      ],
    ],
    [
      normalizeTitleScale,
      [
        [150.5, 151],
        [20, 50],
        ['', null],
        [undefined, null],
        ['120', 120],
      ],
    ],
    [
      getTitleSizeScale,
      [
        [120, 1.2],
        ['120', 1],
        ['xlarge', 1.24],
        [Number.NaN, 1],
      ],
    ],
    [
      normalizeOffsetPercent,
      [
        [35, 20],
        ['-3.5', -3.5],
        ['abc', 0],
      ],
    ],
    [
      (value) => normalizeOffsetPercent(value, 50),
      [
        [35, 35],
        [-70, -50],
      ],
    ],
    [
      normalizeCaptionPositionY,
      [
        [120, 100],
        ['50', null],
      ],
    ],
  ];
  for (const [read, pairs] of cases)
    for (const [value, expected] of pairs) expect(read(value)).toBe(expected);
});

test('a caption is pinned where libass would put it', () => {
  const style = { alignment: 2, marginL: 88, marginR: 88 };
  expect(getCaptionAnchor(style, 158)).toEqual({ alignment: 2, x: 540, y: 1762 });
});

test('a third title line needs another one, and older names of the lines still count', () => {
  const lines = { line1: '가', line2: ' {} ', line3: '다' };
  expect(titleLineTexts({ mode: 'fixed', ...lines })).toEqual({ line1: '가', line2: '', line3: '다' });
  expect(titleLineTexts({ mode: 'intro', ...lines }).line3).toBe('');
  expect(titleLineTexts({ mode: 'fixed', line3: '다' }).line3).toBe('');
  expect(titleHasBothLines({ text: '가', accentText: '나' })).toBe(true);
  expect(titleHasBothLines({ line1: '', text: '가', line2: '나' })).toBe(false);
});

test('wide frames put the title at the right unless it is wanted left', () => {
  const wide = [
    [1920, 1080],
    [1350, 1080],
    [1296, 1080],
    [1080, 1080],
  ].map(([x, y]) => isWideTitlePlayRes({ x: x!, y: y! }));
  expect(wide).toEqual([true, true, true, false]);
  expect(wideTitleAlignment({ align: 'right' }, 'title-top-left-caption-bottom')).toBe(7);
  expect(wideTitleAlignment({ align: 'center' }, 'title-top-caption-bottom')).toBe(9);
  expect(wideTitleAlignment({ align: 'left' }, 'title-top-caption-bottom')).toBe(7);
});

test('title lines move apart freely and together until they would touch', () => {
  const style = { line1MarginV: 226, line1Size: 86, line2MarginV: 326, line2Size: 88 } as TitleStyleOptions;
  const tops = (from: TitleStyleOptions, spacing: unknown) => {
    const { line1MarginV, line2MarginV } = applyTitleLineSpacing(from, spacing);
    return [line1MarginV, line2MarginV];
  };
  expect(tops(style, 20)).toEqual([226, 346]);
  expect(tops(style, -60)).toEqual([226, 295]);
  expect(tops({ ...style, line1MarginV: 400 }, 20)).toEqual([420, 326]);
  expect(applyTitleLineSpacing(style, 0.4)).toBe(style);
  expect(applyTitleLineSpacing(style, 'abc')).toBe(style);
});

test('title decoration is off unless it was chosen', () => {
  const off = {
    italic: 0,
    underline: 0,
    spacing: 0,
    outlineWidth: null,
    outlineColor: null,
    shadowDepth: 0,
    shadowColor: null,
  };
  expect(normalizeTitleDecor(null)).toEqual(off);
  expect(normalizeTitleDecor({ italic: 'true', shadow: { depth: 0, color: 'ink' } })).toEqual(off);
  expect(
    normalizeTitleDecor({
      underline: true,
      outline: { width: 45, color: 'red' },
      shadow: { depth: '25', color: '#ff0000' },
    }),
  ).toEqual({
    ...off,
    underline: -1,
    outlineWidth: 30,
    outlineColor: '&H0077F032',
    shadowDepth: 20,
    shadowColor: '&H000000FF',
  });
});
