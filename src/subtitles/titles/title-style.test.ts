import { expect, test } from 'vitest';
import type { PlayRes } from '#shared/render/caption-types.ts';
import { getFixedTitleStyleOptions, type TitleLike } from './title-style.ts';

const PORTRAIT = { x: 1080, y: 1920 };
const WIDE = { x: 1920, y: 1080 };
const TWO: TitleLike = { mode: 'fixed', line1: '하나', line2: '둘' };
const THREE: TitleLike = { ...TWO, line3: '셋' };

/** Returns the upper edges and sizes of all lines. */
const place = (layout: string, title: TitleLike, playRes: PlayRes = PORTRAIT, inColumn?: boolean) => {
  const style = getFixedTitleStyleOptions(layout, title, playRes, inColumn);
  const pairs = [style.line1MarginV, style.line1Size, style.line2MarginV, style.line2Size];
  return style.line3Size ? [...pairs, style.line3MarginV, style.line3Size] : pairs;
};

test('each layout has a place for the title, and the third line hangs under the lower one', () => {
  const cases: [string, TitleLike, number[]][] = [
    ['', THREE, [226, 86, 326, 88, 428, 88]],
    ['bottom-info', THREE, [1634, 76, 1726, 72, 1813, 72]],
    ['bottom-info', { ...THREE, offsetY: 10 }, [1641, 76, 1733, 72, 1820, 72]],
    ['', { ...THREE, positionPreset: 'title-bottom-caption-top' }, [210, 80, 112, 78, 311, 78]],
    ['', { ...THREE, line1: '', line2Size: 'large' }, [226, 86, 326, 99, 441, 99]],
    ['', { ...THREE, line2: '' }, [226, 86, 326, 88, 326, 88]],
    ['', { ...THREE, line3: '' }, [226, 86, 326, 88]],
    ['original-fit', { ...TWO, sourceAspectRatio: 16 / 9 }, [292, 88, 394, 90]],
    ['original-fit', { ...TWO, sourceAspectRatio: 0.5 }, [176, 82, 274, 84]],
    ['original-fit', TWO, [226, 86, 326, 88]],
    ['square-title', { ...TWO, positionPreset: 'title-middle-caption-bottom' }, [858, 86, 958, 88]],
    ['top-gradient', { ...TWO, size: 'large', line2Size: 50 }, [128, 112, 246, 45]],
    // The lines of a large title move apart, unless the user's own line spacing is already large enough.
    ['', { ...THREE, size: 200 }, [226, 172, 384, 176, 546, 176]],
    ['', { ...TWO, size: 200, lineSpacing: 70 }, [226, 172, 396, 176]],
  ];
  for (const [layout, title, expected] of cases) expect(place(layout, title)).toEqual(expected);
});

test('nudges and spacing move the lines as a block inside the frame', () => {
  const left = { ...TWO, positionPreset: 'title-top-left-caption-bottom', offsetY: -50 } as const;
  expect(place('', left)).toEqual([100, 86, 200, 88]);
  expect(place('', { ...left, line2: '' })[0]).toBe(100);
  expect(place('bottom-info', { ...TWO, offsetY: 50 })).toEqual([1728, 76, 1820, 72]);
  expect(place('', { ...TWO, lineSpacing: -50 })[2]).toBe(295);
  expect(place('', { ...TWO, lineSpacing: -30 })[2]).toBe(296);
});

test('wide frames have a title of their own, in a corner', () => {
  expect(place('', THREE, WIDE)).toEqual([140, 56, 208, 64, 286, 44]);
  expect(getFixedTitleStyleOptions('', TWO, WIDE)).toMatchObject({ alignment: 9, edgeX: 96, wrapWidth: 864 });
  expect(getFixedTitleStyleOptions('', { ...TWO, align: 'left' }, WIDE).alignment).toBe(7);
  expect(getFixedTitleStyleOptions('', TWO, { x: 1350, y: 1080 })).toHaveProperty('edgeX', 68);
  for (const [layout, playRes, inColumn] of [
    ['', { x: 1080, y: 1080 }, false],
    ['square-title', WIDE, true],
    ['bottom-info', WIDE, false],
  ] as const) {
    expect(getFixedTitleStyleOptions(layout, TWO, playRes, inColumn)).not.toHaveProperty('edgeX');
  }
  expect(place('square-title', TWO, WIDE, true)).toEqual([107, 50, 162, 51]);
  // Those of new clips are as large beside the captions as on other frames.
  expect(place('square-title', { ...TWO, room: 45 }, WIDE, true)).toEqual([107, 77, 193, 79]);
});
