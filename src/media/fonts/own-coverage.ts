import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { HasLetter, OwnFont } from '../font-coverage.ts';
import { fontTable, glyphOf } from '../font-file.ts';
import { listUserFonts } from '../user-fonts.ts';

/** Older releases of libass reach no letter beyond it. */
const LAST_LETTER = 0xffff;

/** A copy, so that the megabytes of the font aren't kept with it. Null when it can't be read. */
function readCharacterMap(path: string): DataView | null {
  try {
    const { buffer, byteOffset, byteLength } = fontTable(readFileSync(path), 'cmap')!;
    return byteLength < 4 ? null : new DataView(buffer.slice(byteOffset, byteOffset + byteLength));
  } catch {
    return null;
  }
}

/** The file is read when it is first asked about. A font whose letters can't be told is trusted. */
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

/** Which letters each of the user's fonts has, by family. */
export function ownFontCoverage(dir: string): Map<string | null, OwnFont> {
  return new Map(
    listUserFonts({ dir }).map(({ family, file }) => [family, { file, has: lettersOf(join(dir, file)) }]),
  );
}
