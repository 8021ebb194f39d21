/** Measures the width of text in the built-in fonts, from the advance widths in the font files. Kerning is ignored. */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { emsMeasurer, type MeasuredFonts } from '#ass/word-advance.ts';
import { figureGapsIn } from '#media/figure-gaps.ts';
import { type FontRun, fontRuns } from '#media/font-coverage.ts';
import { fontTable, glyphOf } from '#media/font-file.ts';
import { listUserFonts } from '#media/user-fonts.ts';
import { graphemesOf } from '#shared/letters.ts';
import type { AdvanceMeasure } from '#shared/render/caption-types.ts';
import { CAPTION_FONT_METRICS_BASIS, getCaptionFontMetrics } from './caption-font-table.ts';

/** The width in pixels of the document's grid, at a horizontal scale of 100 %. */
type TextWidth = (text: string, fontSize: number) => number;

interface FontWidths {
  /** The line height in font units. libass scales it to the font size. */
  lineUnits: number;
  /** The width of a text in font units. */
  widthOf(text: string): number;
  covers(text: string): boolean;
}

/** Fonts are read once per process. Null marks a font that can't be read. */
const widthsCache = new Map<string, FontWidths | null>();

function openWidths(path: string): FontWidths | null {
  try {
    const bytes = readFileSync(path);
    const [cmap, hmtx, hhea, os2] = ['cmap', 'hmtx', 'hhea', 'OS/2'].map((tag) => fontTable(bytes, tag));
    if (!cmap || !hmtx || !hhea || !os2) return null;
    // All glyphs after the last listed width have that same width.
    const lastWidth = hhea.getUint16(34) - 1;
    const known = new Map<string, { width: number; drawn: boolean }>();
    const lookUp = (character: string) => {
      let entry = known.get(character);
      if (!entry) {
        const glyph = glyphOf(cmap, character.codePointAt(0)!) ?? 0;
        entry = {
          width: hmtx.getUint16(4 * Math.min(glyph, lastWidth)),
          drawn: glyph > 0 || /\s/.test(character),
        };
        known.set(character, entry);
      }
      return entry;
    };
    return {
      lineUnits: os2.getUint16(74) + os2.getUint16(76),
      widthOf: (text) => Array.from(text).reduce((sum, character) => sum + lookUp(character).width, 0),
      covers: (text) => Array.from(text).every((character) => lookUp(character).drawn),
    };
  } catch {
    return null;
  }
}

function widthsOf(path: string): FontWidths | null {
  if (!widthsCache.has(path)) widthsCache.set(path, openWidths(path));
  return widthsCache.get(path) ?? null;
}

/** Letters that are missing in the font are measured in the fallback font that draws them. */
function openAdvances(fontsDir: string, family: string, file: string): AdvanceMeasure | null {
  const own = widthsOf(join(fontsDir, file));
  if (!own) return null;
  const widthOfRun = ({ text, fallback }: FontRun) => {
    const other = fallback && widthsOf(join(fontsDir, fallback.file));
    if (!other) return own.widthOf(text);
    // An emoji of several characters is drawn as one, so only its first character is measured.
    const drawn = graphemesOf(text).map((letter) => Array.from(letter)[0]);
    return (other.widthOf(drawn.join('')) * own.lineUnits) / other.lineUnits;
  };
  return Object.assign(
    (text: string) =>
      fontRuns(text, family).reduce((sum, run) => sum + widthOfRun(run), 0) +
      figureGapsIn(text, family) * own.lineUnits,
    {
      covers: own.covers,
    },
  );
}

/** Null for a font without measures, and for a font file that can't be read. */
export function loadFontAdvances(fontsDir: string | null, family: string): AdvanceMeasure | null {
  const metrics = getCaptionFontMetrics(family);
  return metrics && fontsDir ? openAdvances(fontsDir, family, metrics.file) : null;
}

/** The functions with which all code measures fonts to place words and to fit titles. */
export function measuredFontsIn(fontsDir: string | null): MeasuredFonts {
  return {
    metricsOf: getCaptionFontMetrics,
    advancesOf: (family) => loadFontAdvances(fontsDir, family),
    ownWidthsOf(family) {
      const file = listUserFonts({ dir: fontsDir }).find((font) => font.family === family)?.file;
      if (!fontsDir || !file) return null;
      const lineUnits = widthsOf(join(fontsDir, file))?.lineUnits;
      const measure = openAdvances(fontsDir, family, file);
      // libass scales a font until its line height equals the font size, so the line height takes the place of the em.
      const { fontSize, scaleX } = CAPTION_FONT_METRICS_BASIS;
      return measure && lineUnits ? { measure, upem: lineUnits, emPx: (fontSize * scaleX) / 100 } : null;
    },
  };
}

/** Measures as the film draws, with the fallback fonts of missing letters. */
export function textWidthMeasurer(fontsDir: string | null, family: string): TextWidth | null {
  const emsOf = emsMeasurer(measuredFontsIn(fontsDir), family);
  return emsOf && ((text, fontSize) => emsOf(text) * fontSize);
}
