/** Lists the fonts that can be downloaded. `scripts/font-catalog.mjs` reads the rows from the pinned packages. */
import type { CurrentFontPreset } from '../shorts-font-presets.ts';
import type { UserFont } from '../user-fonts.ts';
import table from './font-catalog.json' with { type: 'json' };

export const FONT_CATEGORIES = [
  { id: 'sans', label: '고딕' },
  { id: 'serif', label: '명조' },
  { id: 'hand', label: '손글씨' },
  { id: 'display', label: '디자인' },
  { id: 'code', label: '코딩·픽셀' },
  { id: 'latin', label: '영문' },
] as const;

export interface DownloadableFont {
  id: string;
  /** The family name as the font file states it. */
  family: string;
  label: string;
  /** Location of the file in a published version of a package. */
  source: { pkg: string; ref: string; path: string };
  size: number;
  sha256: string;
  license: string;
  /** Set when the application ships this font. */
  preset?: CurrentFontPreset;
}

export type CatalogFont = DownloadableFont & { category: string };

export const FONT_CATALOG = table.fonts as readonly CatalogFont[];
/** Fonts for scripts that no built-in font supports. No picker shows them. */
export const TRANSLATION_FONTS: readonly (DownloadableFont & { languages: string[] })[] = table.translations;

export function withoutTranslationFonts(fonts: readonly UserFont[]): UserFont[] {
  return fonts.filter((font) => !TRANSLATION_FONTS.some(({ family }) => family === font.family));
}
