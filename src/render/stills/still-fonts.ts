/**
 * Selects the fonts for a still. libass reads every font in its folder before it draws, which would take half of the
 * time for a still.
 */
import { mkdir, readdir, readFile, symlink } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { CAPTION_FONT_METRICS } from '#captions/caption-font-table.ts';
import { FALLBACK_FONTS } from '#media/fallback-fonts.ts';

/** Styles that only draw shapes use this font name. */
const SHAPE_FONT = 'Arial';
const NAMED_FONT = /^Style:[^,]*,([^,]*)|\\fn([^\\}]+)/gm;

/** All weights of a typeface are included, because libass chooses among them. */
const typefaceOf = (file: string) => file.split('-')[0]!;

const BUILT_IN = [
  ...[...CAPTION_FONT_METRICS].map(([family, { file }]) => ({ family, file })),
  ...FALLBACK_FONTS,
];

/**
 * Returns a folder without the built-in fonts that the document doesn't use. Returns the complete folder when the
 * document names another font, or when the system doesn't support links.
 */
export async function fontsDirFor(assPath: string, wholeDir: string, tempDir: string): Promise<string> {
  const needed = new Set<string>();
  for (const [, ofStyle, ofTag] of (await readFile(assPath, 'utf8')).matchAll(NAMED_FONT)) {
    const name = ofStyle ?? ofTag;
    const font = BUILT_IN.find(({ family }) => family === name);
    if (font) needed.add(typefaceOf(font.file));
    else if (name !== SHAPE_FONT) return wholeDir;
  }
  const isSpare = (name: string) =>
    BUILT_IN.some(({ file }) => file === name) && !needed.has(typefaceOf(name));
  const dir = join(tempDir, 'fonts');
  try {
    await mkdir(dir);
    for (const name of await readdir(wholeDir))
      if (!isSpare(name)) await symlink(resolve(wholeDir, name), join(dir, name));
    return dir;
  } catch {
    return wholeDir;
  }
}
