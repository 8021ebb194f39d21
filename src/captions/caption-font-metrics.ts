/** How wide a text is in the built-in fonts, from the fonts' own advance widths. Kerning is left out. */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { MeasuredFonts } from '#ass/word-advance.ts';
import { type FontRun, fontRuns } from '#media/font-coverage.ts';
import { fontTable, glyphOf } from '#media/font-file.ts';
import { listUserFonts } from '#media/user-fonts.ts';
import { estimateCharEm } from '#shared/char-width.ts';
import { graphemesOf } from '#shared/letters.ts';
import type { AdvanceMeasure, FontMetrics } from '#shared/render/caption-types.ts';
import { CAPTION_FONT_METRICS_BASIS, getCaptionFontMetrics } from './caption-font-table.ts';

/** Width in pixels of the document's grid, at a horizontal scale of 100 %. */
type TextWidth = (text: string, fontSize: number) => number;

interface FontWidths {
  /** The font's units that libass makes as high as the font size. */
  lineUnits: number;
  /** In the font's units. */
  widthOf(text: string): number;
  covers(text: string): boolean;
}

/** For the life of the process, fonts that can't be read included. */
const widthsCache = new Map<string, FontWidths | null>();

function openWidths(path: string): FontWidths | null {
  try {
    const bytes = readFileSync(path);
    const [cmap, hmtx, hhea, os2] = ['cmap', 'hmtx', 'hhea', 'OS/2'].map((tag) => fontTable(bytes, tag));
    if (!cmap || !hmtx || !hhea || !os2) return null;
    // The glyphs behind the last width share it.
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

/** Letters that the font lacks are measured in the fallback font that draws them. */
function openAdvances(fontsDir: string, family: string, file: string): AdvanceMeasure | null {
  const own = widthsOf(join(fontsDir, file));
  if (!own) return null;
  const widthOfRun = ({ text, fallback }: FontRun) => {
    const other = fallback && widthsOf(join(fontsDir, fallback.file));
    if (!other) return own.widthOf(text);
    // An emoji made of several characters is drawn as one.
    const drawn = graphemesOf(text).map((letter) => Array.from(letter)[0]);
    return (other.widthOf(drawn.join('')) * own.lineUnits) / other.lineUnits;
  };
  return Object.assign(
    (text: string) => fontRuns(text, family).reduce((sum, run) => sum + widthOfRun(run), 0),
    {
      covers: own.covers,
    },
  );
}

/** Null for a family that was not measured and for a font file that can't be read. */
export function loadFontAdvances(fontsDir: string | null, family: string): AdvanceMeasure | null {
  const metrics = getCaptionFontMetrics(family);
  return metrics && fontsDir ? openAdvances(fontsDir, family, metrics.file) : null;
}

/** The readers that everything which places words or fits titles asks. */
export function measuredFontsIn(fontsDir: string | null): MeasuredFonts {
  return {
    metricsOf: getCaptionFontMetrics,
    advancesOf: (family) => loadFontAdvances(fontsDir, family),
    ownWidthsOf(family) {
      const file = listUserFonts({ dir: fontsDir }).find((font) => font.family === family)?.file;
      if (!fontsDir || !file) return null;
      const lineUnits = widthsOf(join(fontsDir, file))?.lineUnits;
      const measure = openAdvances(fontsDir, family, file);
      // libass makes a line as high as the font size, so the line stands for the em.
      const { fontSize, scaleX } = CAPTION_FONT_METRICS_BASIS;
      return measure && lineUnits ? { measure, upem: lineUnits, emPx: (fontSize * scaleX) / 100 } : null;
    },
  };
}

/** Pixels per font unit at font size 1. */
function unitPx({ emPx, upem }: FontMetrics): number {
  const { fontSize, scaleX } = CAPTION_FONT_METRICS_BASIS;
  return emPx / (scaleX / 100) / upem / fontSize;
}

export function textWidthMeasurer(fontsDir: string | null, family: string): TextWidth | null {
  const measure = loadFontAdvances(fontsDir, family);
  if (!measure) return null;
  const unit = unitPx(getCaptionFontMetrics(family)!);
  return (text, fontSize) => measure(text) * unit * fontSize;
}

/** For names: characters that the font lacks come from a fallback font, so their width is estimated. */
export function brandTextMeasurer(fontsDir: string | null, family: string): TextWidth | null {
  const measure = loadFontAdvances(fontsDir, family);
  if (!measure) return null;
  const unit = unitPx(getCaptionFontMetrics(family)!);
  const em = (character: string) =>
    measure.covers(character) ? measure(character) * unit : estimateCharEm(character);
  return (text, fontSize) => Array.from(text).reduce((sum, character) => sum + em(character), 0) * fontSize;
}
