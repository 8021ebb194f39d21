/**
 * Measures words that are drawn in another font than their line. The results are in units of the line's font, so that
 * the width of the whole line can be converted to pixels at once.
 */

import { getShortsFontConfig, heavierFontFor } from '#media/shorts-font-presets.ts';
import type { AdvanceMeasure, FontMetrics, TitleLineMeasure } from '#shared/render/caption-types.ts';

/** The measures of the fonts in a document; null for a family that can't be measured. */
export interface MeasuredFonts {
  metricsOf: (family: string) => FontMetrics | null;
  advancesOf: (family: string) => AdvanceMeasure | null;
  /** For fonts that the user installed only widths are known. They are enough to keep a title inside the frame. */
  ownWidthsOf?: (family: string) => Omit<TitleLineMeasure, 'text'> | null;
}

type WordMeasure = (text: string) => number;

/** The pixels per em are those at font size 100 and a scale of 103 %. */
const MEASURED_SIZE = 103;

/** What measures a line in any installed font. Null for a font that can't be read. */
export function lineMeasureOf(fonts: MeasuredFonts, family: string): Omit<TitleLineMeasure, 'text'> | null {
  const metrics = fonts.metricsOf(family);
  const measure = metrics && fonts.advancesOf(family);
  if (!measure) return fonts.ownWidthsOf?.(family) ?? null;
  const { upem, emPx, inkTop, inkBottom, pitch } = metrics;
  return { measure, upem, emPx, ink: { top: inkTop / pitch, bottom: inkBottom / pitch } };
}

/** Measures texts in any installed font, as a share of the font size. Null for a font that can't be read. */
export function emsMeasurer(fonts: MeasuredFonts, family: string): WordMeasure | null {
  const line = lineMeasureOf(fonts, family);
  return line ? (text) => ((line.measure(text) / line.upem) * line.emPx) / MEASURED_SIZE : null;
}

function advanceInUnitsOf(fonts: MeasuredFonts, baseFamily: string, family: string): WordMeasure | null {
  const base = fonts.metricsOf(baseFamily);
  const metrics = fonts.metricsOf(family);
  const measure = base && metrics && fonts.advancesOf(family);
  if (!measure) return null;
  const factor = metrics.emPx / metrics.upem / (base.emPx / base.upem);
  return (text) => measure(text) * factor;
}

/** Measures a title word that has its own font. */
export function wordFontAdvance(
  fonts: MeasuredFonts,
  preset: string,
  baseFamily: string,
): WordMeasure | null {
  return advanceInUnitsOf(fonts, baseFamily, getShortsFontConfig(preset).titleFamily);
}

/** Measures words that are emphasised by a heavier font; null when the family has none. */
export function heavierAdvanceFor(fonts: MeasuredFonts, family: string): WordMeasure | null {
  const heavier = heavierFontFor(family);
  return heavier && advanceInUnitsOf(fonts, family, heavier.family);
}
