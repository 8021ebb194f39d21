import { expect, test } from 'vitest';
import type { AdvanceMeasure, FontMetrics } from '#shared/render/caption-types.ts';
import { heavierAdvanceFor, type MeasuredFonts, wordFontAdvance } from './word-advance.ts';

const FAMILIES: Record<string, Pick<FontMetrics, 'upem' | 'emPx'>> = {
  'Gothic A1': { upem: 1000, emPx: 60 },
  'Gothic A1 ExtraBold': { upem: 2000, emPx: 90 },
  Pretendard: { upem: 2000, emPx: 80 },
};

const fonts: MeasuredFonts = {
  metricsOf: (family) => (FAMILIES[family] as FontMetrics) ?? null,
  advancesOf: (family) =>
    family === 'Pretendard' ? null : (((text) => text.length * 1000) as AdvanceMeasure),
};

test('a word in another font measures in the units of its line', () => {
  // Two characters, each half as wide as the font size, are 90 px wide at 90 px. That is 1.5 times the font size of the
  // line.
  expect(heavierAdvanceFor(fonts, 'Gothic A1')?.('하늘')).toBeCloseTo(1500);
  expect(wordFontAdvance(fonts, 'gothic-a1', 'Gothic A1')?.('하늘')).toBeCloseTo(1500);
});

test('without a heavier font, metrics or a readable file the line font has to do', () => {
  expect(heavierAdvanceFor(fonts, 'Jua')).toBeNull();
  expect(heavierAdvanceFor(fonts, 'Pretendard Light')).toBeNull();
  expect(wordFontAdvance(fonts, 'jua', 'Gothic A1')).toBeNull();
  expect(wordFontAdvance({ ...fonts, advancesOf: () => null }, 'gothic-a1', 'Gothic A1')).toBeNull();
});
