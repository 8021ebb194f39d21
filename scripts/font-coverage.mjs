// Writes the table of which built-in font has which letter, from the font files. `src/media/font-coverage.ts` reads it.
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { loadAppModules } from './app-modules.mjs';
import { copyFonts, EMOJI_FILE } from './fonts.mjs';

const TABLE = 'src/media/font-coverage-table.json';
const shortLengths = 'abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ';

const { fontTable, glyphOf, parseFontFamily } = await loadAppModules(
  "export * from './src/media/font-file.ts';",
);

function lengthsOf(bytes, end) {
  const cmap = fontTable(bytes, 'cmap');
  let [lengths, edge, had] = ['', 0, false];
  for (let codePoint = 0; codePoint <= end; codePoint += 1) {
    const has = codePoint < end && glyphOf(cmap, codePoint) > 0;
    if (has === had) continue;
    lengths += shortLengths[codePoint - edge] ?? `${codePoint - edge}.`;
    [edge, had] = [codePoint, has];
  }
  return lengths;
}

const work = await mkdtemp(join(tmpdir(), 'font-coverage-'));
const folder = join(work, 'fonts');
await copyFonts(folder);
/** Fonts by their letters. The weights of a font have the same letters and so share a row. */
const rows = new Map();
for (const file of (await readdir(folder)).sort()) {
  const bytes = await readFile(join(folder, file));
  // Older versions of libass can't draw letters above U+FFFF, except from the emoji font, which is prepared for it.
  const lengths = lengthsOf(bytes, file === EMOJI_FILE ? 0x20000 : 0x10000);
  rows.set(lengths, [...(rows.get(lengths) ?? []), parseFontFamily(bytes)]);
}
await rm(work, { recursive: true });
const fonts = [...rows].map(([lengths, families]) => ({ families, lengths }));
await writeFile(TABLE, `${JSON.stringify({ shortLengths, fonts }, null, 2)}\n`);
