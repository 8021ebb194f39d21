/**
 * Widths of words that are drawn in another font than their line. They come out in the line font's units, so
 * that whoever measures the line turns all of it into pixels with one font's numbers.
 */

import { getShortsFontConfig, heavierFontFor } from '#media/shorts-font-presets.ts';
import type { AdvanceMeasure, FontMetrics, TitleLineMeasure } from '#shared/render/caption-types.ts';

/** What is known of the fonts that a document is drawn with; null for a family that can't be measured. */
export interface MeasuredFonts {
  metricsOf: (family: string) => FontMetrics | null;
  advancesOf: (family: string) => AdvanceMeasure | null;
  /** Of the user's own fonts only the widths are known. That is enough to keep a title inside the frame. */
  ownWidthsOf?: (family: string) => Omit<TitleLineMeasure, 'text'> | null;
}

type WordMeasure = (text: string) => number;

function advanceInUnitsOf(fonts: MeasuredFonts, baseFamily: string, family: string): WordMeasure | null {
  const base = fonts.metricsOf(baseFamily);
  const metrics = fonts.metricsOf(family);
  const measure = base && metrics && fonts.advancesOf(family);
  if (!measure) return null;
  const factor = metrics.emPx / metrics.upem / (base.emPx / base.upem);
  return (text) => measure(text) * factor;
}

/** For a title word with a font of its own. */
export function wordFontAdvance(
  fonts: MeasuredFonts,
  preset: unknown,
  baseFamily: string,
): WordMeasure | null {
  return advanceInUnitsOf(fonts, baseFamily, getShortsFontConfig(preset).titleFamily);
}

/** For words that emphasis draws heavier; null when the family has nothing heavier. */
export function heavierAdvanceFor(fonts: MeasuredFonts, family: string): WordMeasure | null {
  const heavier = heavierFontFor(family);
  return heavier && advanceInUnitsOf(fonts, family, heavier.family);
}
