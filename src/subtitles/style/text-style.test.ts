/*
 * Checks the arithmetic of caption anchors, title lines and title decoration. Each test calls the
 * functions directly with small literal inputs and draws nothing, and the tests share no state.
 */
import { expect, test } from 'vitest';
import type { TitleStyleOptions } from '#shared/render/caption-types.ts';
import { titleDecorOf } from './text-decor.ts';
import {
  applyTitleLineSpacing,
  getCaptionAnchor,
  isWideTitlePlayRes,
  titleHasBothLines,
  titleLineTexts,
  wideTitleAlignment,
} from './text-style.ts';

test('a caption is pinned where libass would put it', () => {
  const style = { alignment: 2, marginL: 88, marginR: 88 };
  // Equal side margins put the centre at 1080 / 2 = 540, and the height is 1920 - 158 = 1762.
  expect(getCaptionAnchor(style, 158)).toEqual({ alignment: 2, x: 540, y: 1762 });
});

test('a third title line needs another one', () => {
  const lines = { line1: '가', line2: '', line3: '다' };
  expect(titleLineTexts({ mode: 'fixed', ...lines })).toEqual({ line1: '가', line2: '', line3: '다' });
  expect(titleLineTexts({ mode: 'intro', ...lines }).line3).toBe('');
  // Even in fixed mode, the third line is dropped when the first two are empty.
  expect(titleLineTexts({ mode: 'fixed', line3: '다' }).line3).toBe('');
  expect([titleHasBothLines({ line1: '가', line2: '나' }), titleHasBothLines(lines)]).toEqual([true, false]);
});

test('wide frames put the title at the right unless it is wanted left', () => {
  const wide = [
    [1920, 1080],
    [1350, 1080],
    [1296, 1080],
    [1080, 1080],
  ].map(([x, y]) => isWideTitlePlayRes({ x: x!, y: y! }));
  // 1296 is exactly 1.2 × 1080, and the limit itself counts as wide.
  expect(wide).toEqual([true, true, true, false]);
  // The preset for the left wins over the title's own alignment.
  expect(wideTitleAlignment({ align: 'right' }, 'title-top-left-caption-bottom')).toBe(7);
  expect(wideTitleAlignment({ align: 'center' }, 'title-top-caption-bottom')).toBe(9);
  expect(wideTitleAlignment({ align: 'left' }, 'title-top-caption-bottom')).toBe(7);
});

test('title lines move apart freely and together until they would touch', () => {
  const style = { line1MarginV: 226, line1Size: 86, line2MarginV: 326, line2Size: 88 } as TitleStyleOptions;
  const tops = (from: TitleStyleOptions, spacing: number) => {
    const { line1MarginV, line2MarginV } = applyTitleLineSpacing(from, spacing);
    return [line1MarginV, line2MarginV];
  };
  expect(tops(style, 20)).toEqual([226, 346]);
  // The lower line would move up to 266, but it stops at 226 + round(86 × 0.8) = 295.
  expect(tops(style, -60)).toEqual([226, 295]);
  // Here the second line is the upper one, so the first moves instead, from 400 to 420.
  expect(tops({ ...style, line1MarginV: 400 }, 20)).toEqual([420, 326]);
  // A spacing that rounds to 0 returns the same object, hence toBe.
  expect(applyTitleLineSpacing(style, 0.4)).toBe(style);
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
  // At depth 0 the shadow's colour is dropped without being converted.
  expect(titleDecorOf({ shadow: { depth: 0, color: 'ink' } })).toEqual(off);
  // ASS colours are written as alpha, blue, green, red, so pure red ends up in the last two
  // digits.
  expect(
    titleDecorOf({
      underline: true,
      outline: { width: 30, color: 'green' },
      shadow: { depth: 20, color: '#ff0000' },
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
