/*
 * Pins the numbers and colours that `getCaptionStyleOptions` returns for combinations of layout,
 * frame and look. The sizes are compared in full, while the other tests mostly name just the
 * fields that matter to them. Colours are in ASS notation, `&HAABBGGRR`, where an alpha of 00 is
 * opaque and FF is invisible.
 */
import { expect, test } from 'vitest';
import { type CaptionLook, getCaptionStyleOptions } from './caption-style.ts';

const PORTRAIT = { x: 1080, y: 1920 };

/** Returns font size, side margin, vertical margin, outline and shadow. */
const sizes = (layout: string, look: CaptionLook) => {
  // The order of this array must match the expected rows below, which are bare numbers.
  const style = getCaptionStyleOptions(layout, look);
  return [style.fontSize, style.marginL, style.marginV, style.outline, style.shadow];
};

test('captions keep their share of every frame, with larger letters on lower ones', () => {
  const fit = { sourceAspectRatio: 1 };
  // Margins follow the frame's height: 158 at 1920 becomes 158 × 1080 / 1920 = 89 at 1080,
  // whatever the width. Font sizes shrink less, from 82 to 72 on the wide frame and to 60 on the
  // square one, and the outline shrinks along with the letters.
  const cases: [x: number, y: number, outline: number[], large: number[], narrow: number[]][] = [
    [1080, 1920, [82, 88, 158, 8, 3], [94, 88, 142, 9, 4], [74, 74, 210, 8, 3]],
    [1920, 1080, [72, 50, 89, 7, 2.6], [82, 50, 80, 7.9, 3.5], [65, 42, 118, 7, 2.6]],
    [1080, 1080, [60, 50, 89, 5.9, 2.2], [69, 50, 80, 6.6, 2.9], [54, 42, 118, 5.9, 2.2]],
    [1080, 1350, [69, 62, 111, 6.8, 2.5], [79, 62, 100, 7.6, 3.4], [62, 52, 148, 6.8, 2.5]],
    [1440, 1080, [58, 50, 89, 5.7, 2.1], [67, 50, 80, 6.4, 2.8], [52, 42, 118, 5.7, 2.1]],
  ];
  for (const [x, y, outline, large, narrow] of cases) {
    const playRes = { x, y };
    expect(sizes('blur-background', { playRes })).toEqual(outline);
    expect(sizes('blur-background', { playRes, captionStyle: 'large-bottom' })).toEqual(large);
    expect(sizes('original-fit', { playRes, ...fit })).toEqual(narrow);
  }
  // Twice 72 would be 144, so the enlarged size is limited on this low frame. Without `playRes`,
  // 2.5 × 82 = 205 is reached in full.
  expect(getCaptionStyleOptions('', { playRes: { x: 1920, y: 1080 }, captionScale: 2 }).fontSize).toBe(115);
  expect(getCaptionStyleOptions('', { captionScale: 2.5 }).fontSize).toBe(205);
});

test('nudges move captions down from either edge, and a chosen place wins over them', () => {
  const top = 'title-bottom-caption-top';
  // `marginV` counts from the edge named by the alignment: 2 is the bottom, 8 the top. Moving down
  // therefore lowers the first and raises the second. Ten steps are 50 pixels, so 158 becomes 108
  // at the bottom, and 50 steps stop at 80 instead of going below zero. Some looks keep alignment
  // 2 despite the top preset, such as `bottom-info`, or `large-bottom` in `original-fit`. With a
  // bar, `captionPositionY` has no effect and 158 remains.
  const cases: [string, CaptionLook, alignment: number, marginV: number][] = [
    ['', { captionOffsetY: 10 }, 2, 108],
    ['', { captionOffsetY: 50 }, 2, 80],
    ['', { captionOffsetY: 10, textPositionPreset: top }, 8, 208],
    ['square-title', { captionOffsetY: 10, textPositionPreset: top }, 8, 224],
    ['original-fit', { textPositionPreset: top }, 8, 220],
    ['original-fit', { textPositionPreset: top, captionStyle: 'large-bottom' }, 2, 360],
    ['original-fit', {}, 2, 430],
    ['bottom-info', { textPositionPreset: top }, 2, 500],
    ['', { captionStyle: 'large-bottom' }, 2, 142],
    ['', { captionOffsetY: -10, captionStyle: 'large-bottom' }, 2, 192],
    ['', { captionPositionY: 50, captionOffsetY: 10, textPositionPreset: top }, 2, 857],
    ['', { captionPositionY: 0 }, 2, 80],
    ['', { captionPositionY: 100 }, 2, 1595],
    ['', { captionPositionY: 50, captionBackground: 'bar' }, 2, 158],
    ['bottom-info', { captionBackground: 'bar' }, 2, 210],
  ];
  for (const [layout, look, alignment, marginV] of cases) {
    expect(getCaptionStyleOptions(layout, { playRes: PORTRAIT, ...look })).toMatchObject({
      alignment,
      marginV,
    });
  }
});

test('a box appears only with a background, in the colour of its strength', () => {
  // The style `box` alone keeps border style 1, which is outline and shadow. Border style 3 draws
  // a box, and `outline` is then its padding. A bar also stays at 1 and carries its strength in
  // `backColor`, where 50 becomes the alpha 80, about half.
  const boxes: [CaptionLook, object][] = [
    [{ captionStyle: 'box' }, { borderStyle: 1, outline: 8, shadow: 3, outlineColor: '&HDD000000' }],
    [
      { captionStyle: 'box', captionBackground: 'box', backgroundStrength: 'light' },
      { borderStyle: 3, outline: 8, shadow: 0, outlineColor: '&HBB000000', backColor: '&HBB000000' },
    ],
    [
      { captionBackground: 'card', captionScale: 2.5 },
      { borderStyle: 3, outline: 21, marginL: 88 },
    ],
    [
      { captionStyle: 'square-card', captionBackground: 'bar', backgroundStrength: 50 },
      { borderStyle: 1, outline: 16, shadow: 3, backColor: '&H80000000' },
    ],
  ];
  for (const [look, expected] of boxes) expect(getCaptionStyleOptions('', look)).toMatchObject(expected);
});

// The dark ink is red 14, green 1C and blue 28 in hex, with outline and shadow turned white to
// match. The style `box` is enough to keep white letters, even without a background.
test('only captions without a box of their own turn dark on a light canvas', () => {
  const ink = (look: CaptionLook) => getCaptionStyleOptions('', { onLight: true, ...look }).primaryColor;
  expect(getCaptionStyleOptions('', { onLight: true })).toMatchObject({
    primaryColor: '&H00281C14',
    outlineColor: '&HDDFFFFFF',
    backColor: '&H99FFFFFF',
    shadow: 2,
  });
  expect([ink({ captionStyle: 'box' }), ink({ captionBackground: 'bar' })]).toEqual(
    Array(2).fill('&H00FFFFFF'),
  );
});
