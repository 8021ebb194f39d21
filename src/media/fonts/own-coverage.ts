import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { HasLetter, OwnFont } from '../font-coverage.ts';
import { fontTable, glyphOf } from '../font-file.ts';
import { listUserFonts } from '../user-fonts.ts';

/** Older releases of libass support no characters beyond this code point. */
const LAST_LETTER = 0xffff;

/** Returns a copy, so that the whole font needn't stay in memory. Returns null when the font can't be read. */
function readCharacterMap(path: string): DataView | null {
  try {
    const { buffer, byteOffset, byteLength } = fontTable(readFileSync(path), 'cmap')!;
    return byteLength < 4 ? null : new DataView(buffer.slice(byteOffset, byteOffset + byteLength));
  } catch {
    return null;
  }
}

/** Reads the font file at the first question about it. A font whose characters can't be read is assumed to have all. */
function lettersOf(path: string): HasLetter {
  let cmap: DataView | null | undefined;
  const known = new Map<number, boolean>();
  return (codePoint) => {
    if (cmap === undefined) cmap = readCharacterMap(path);
    if (!cmap) return true;
    if (!known.has(codePoint))
      known.set(codePoint, codePoint <= LAST_LETTER && glyphOf(cmap, codePoint) !== 0);
    return known.get(codePoint)!;
  };
}

/** Returns for each family of the user's fonts which characters it has. */
export function ownFontCoverage(dir: string): Map<string | null, OwnFont> {
  return new Map(
    listUserFonts({ dir }).map(({ family, file }) => [family, { file, has: lettersOf(join(dir, file)) }]),
  );
}
