// Makes the stickers and the art of the church thumbnails, and sheets of them to look at:
// node scripts/thumb-pictures/make.mjs [FOLDER FOR THE SHEETS]. Cards name a picture by its id, which never changes.
import { createHash } from 'node:crypto';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import sharp from 'sharp';
import { loadAppModules } from '../app-modules.mjs';
import { contactSheet } from '../contact-sheet.mjs';
import { scene, symbol, THEME_IDS } from './art.mjs';
import { at, shadowed, svg } from './pen.mjs';
import { PLANTS } from './plants.mjs';
import { THINGS } from './things.mjs';

/**
 * Only the labels are taken from the app's themes. The ids come from THEME_IDS, so an id with no
 * entry in THEMES stops the run at `.label`.
 */
const { THEMES } = await loadAppModules(`export * from './src/ui/features/church-thumbs/paint/themes.ts';`);
const [sheets = '.cache/thumb-sheets'] = process.argv.slice(2);

/** Writes a set of pictures, each given as [id, label, image]. Returns the files. */
async function writeSet(kind, pictures) {
  // The path is relative, so the script must be started in the folder where `assets` belongs.
  const folder = join('assets/church', kind);
  await mkdir(folder, { recursive: true });
  const items = [];
  for (const [id, label, image] of pictures) {
    // Width and height come from the encoded result, because `trim` leaves each sticker with a
    // size of its own.
    const { data, info } = await image
      .webp({ quality: 88, alphaQuality: 90, smartSubsample: true })
      .toBuffer({ resolveWithObject: true });
    await writeFile(join(folder, `${id}.webp`), data);
    items.push({
      id,
      label,
      w: info.width,
      h: info.height,
      webpSha256: createHash('sha256').update(data).digest('hex'),
    });
  }
  // Written after all the pictures, so a failure halfway leaves the earlier index as it was.
  await writeFile(join(folder, 'index.json'), `${JSON.stringify({ items }, null, 2)}\n`);
  return items.map(({ id }) => join(folder, `${id}.webp`));
}

/**
 * sharp takes a plain string for a file path, so the SVG text has to go in as a buffer.
 */
const drawn = (text) => sharp(Buffer.from(text));

/**
 * A body that reaches 240 from the origin reaches 276 of the 360 units to each edge, which leaves
 * room for the shadow before `trim` cuts the empty border. If both lists had the same id, the one
 * in THINGS would win.
 */
const stickers = await writeSet(
  'thumb-stickers',
  Object.entries({ ...PLANTS, ...THINGS })
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([id, [label, body]]) => [
      id,
      label,
      drawn(svg(720, 720, at(360, 360, 1.15, 0, shadowed(body)))).trim({ threshold: 1 }),
    ]),
);
const art = await writeSet(
  'thumb-art',
  THEME_IDS.flatMap((theme) => [
    [`${theme}-a`, `${THEMES[theme].label} 풍경`, drawn(scene(theme, 1920, 1080))],
    [`${theme}-a-tall`, `${THEMES[theme].label} 풍경 (세로)`, drawn(scene(theme, 1080, 1920))],
    [`${theme}-b`, `${THEMES[theme].label} 상징`, drawn(symbol(theme))],
  ]),
);

await mkdir(sheets, { recursive: true });
/**
 * The ending is compared together with `.webp`, so `-a` does not also pick up the `-a-tall`
 * pictures.
 */
const ending = (end) => art.filter((path) => path.endsWith(`${end}.webp`));
await contactSheet(join(sheets, 'stickers.png'), stickers, { columns: 9, width: 200, background: '#6b7480' });
await contactSheet(join(sheets, 'wide.png'), ending('-a'), { columns: 4, width: 480, height: 274 });
await contactSheet(join(sheets, 'tall.png'), ending('-tall'), { columns: 7, width: 250, height: 440 });
await contactSheet(join(sheets, 'symbols.png'), ending('-b'), {
  columns: 5,
  width: 320,
  background: '#232a44',
});
