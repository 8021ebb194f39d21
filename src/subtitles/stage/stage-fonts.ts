/**
 * The fonts with which the stage draws the film's subtitle document. All of them: the film's renderer looks through the
 * whole folder for a name, and the stage would settle on another font without a sign.
 */
import { readdir, readFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { ON_DEMAND_FONTS } from '#media/fallback-fonts.ts';

const FONT_EXTENSIONS = ['.ttf', '.otf', '.ttc', '.woff', '.woff2'];

export interface StageFonts {
  fonts: Uint8Array[];
  /** In the order of the fonts: the page skips those that it has. Absent when there is no folder of fonts. */
  names?: string[];
  /** A font that the page has was removed or replaced. */
  outdated?: true;
}

/**
 * The fonts that few texts need are left out. `wanted` may name one file, which then comes alone, or list the files
 * that the page has: only the others come.
 */
export async function readStageFonts(fontsDir: string | null, wanted?: unknown): Promise<StageFonts> {
  const had: unknown[] = Array.isArray(wanted) ? wanted : [];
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
