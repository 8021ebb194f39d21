/**
 * The fonts for drawing the subtitle document on the stage. The film's renderer searches the whole font folder for a
 * name, so the stage needs all fonts; otherwise it would silently use another one.
 */

import { readdir, readFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { ON_DEMAND_FONTS } from '#media/fallback-fonts.ts';
import { listOf } from '#shared/record.ts';

const FONT_EXTENSIONS = ['.ttf', '.otf', '.ttc', '.woff', '.woff2'];

export interface StageFonts {
  fonts: Uint8Array[];
  /**
   * The file names in the order of `fonts`, so that the page can skip those that it has. Absent when there is no font
   * folder.
   */
  names?: string[];
  /** One of the page's fonts was removed or replaced. */
  outdated?: true;
}

/**
 * Reads the font files. Rarely needed fonts are left out. `wanted` is either the name of a single file to read, or the
 * list of files that the page already has.
 */
export async function readStageFonts(fontsDir: string | null, wanted?: unknown): Promise<StageFonts> {
  const had = listOf(wanted);
  const isWanted = (name: string) =>
    typeof wanted === 'string'
      ? name === wanted
      : !had.includes(name) && !ON_DEMAND_FONTS.some(({ file }) => file === name);
  if (!fontsDir) return { fonts: [] };
  const listed: string[] = await readdir(fontsDir).catch(() => []);
  const read = await Promise.all(
    listed
      .filter((name) => FONT_EXTENSIONS.includes(extname(name).toLowerCase()) && isWanted(name))
      .map(async (name) => ({ name, bytes: await readFile(join(fontsDir, name)).catch(() => null) })),
  );
  const fonts = read.flatMap(({ name, bytes }) => (bytes ? { name, bytes } : []));
  return {
    fonts: fonts.map(({ bytes }) => bytes),
    names: fonts.map(({ name }) => name),
    ...(had.some((name) => !listed.includes(String(name))) && { outdated: true }),
  };
}
