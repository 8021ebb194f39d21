/** The fonts that can be downloaded. `scripts/font-catalog.mjs` reads their rows from the pinned packages. */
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
  /** As the file's own name table has it. */
  family: string;
  label: string;
  /** A file in a published version of a package. */
  source: { pkg: string; ref: string; path: string };
  size: number;
  sha256: string;
  license: string;
  /** The application ships this font. */
  preset?: CurrentFontPreset;
}

export type CatalogFont = DownloadableFont & { category: string };

export const FONT_CATALOG = table.fonts as readonly CatalogFont[];
/** For scripts that no built-in font writes. No picker shows them. */
export const TRANSLATION_FONTS: readonly (DownloadableFont & { languages: string[] })[] = table.translations;

export function withoutTranslationFonts(fonts: readonly UserFont[]): UserFont[] {
  return fonts.filter((font) => !TRANSLATION_FONTS.some(({ family }) => family === font.family));
}
