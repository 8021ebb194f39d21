// Draws the decor pictures of photo videos and their index: node scripts/church/make-photo-decor.mjs.
import { createHash } from 'node:crypto';
import { mkdir, writeFile } from 'node:fs/promises';
import sharp from 'sharp';
import { loadAppModules } from '../app-modules.mjs';
import { candles } from './decor/candles.mjs';
import { ORNAMENTS } from './decor/ornaments.mjs';
import { paper } from './decor/paper.mjs';

/**
 * The sizes, file names and random numbers come from the application's own modules, so they can't
 * drift apart from what is drawn here.
 */
const { boardOf, DECOR_FILES, ORN_SIZE, seededRandom, seedFrom } = await loadAppModules(`
  export * from './src/layers/effects/seeded-random.ts';
  export * from './src/church/photo-stage/kit/board.ts';
  export * from './src/church/photo-stage/decor/decor-files.ts';`);

const FOLDER = 'assets/church/photo-decor';

const svg = ({ width, height }, body) =>
  sharp(
    Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${body}</svg>`),
  );

/** Returns a picture and the facts about it for the index. */
async function draw(name) {
  // The seed depends on the name alone, so a picture stays the same when others are added or
  // removed.
  const random = seededRandom(seedFrom(name));
  // A name such as `candles-9x16` gives the kind `candles` and the board `9:16`. Other names don't
  // match, which leaves `kind` undefined, and they are drawn as ornaments.
  const [, kind, across, down] = /^(.+)-(\d+)x(\d+)$/.exec(name) ?? [];
  if (kind) {
    const board = boardOf(`${across}:${down}`);
    return [svg(board, kind === 'candles' ? candles(board, random) : paper(kind, board, random)), {}];
  }
  // Trims empty margins, so that the stage positions only what is visible.
  const [width, height] = ORN_SIZE[name];
  // Rendered to pixels first, because trimming has to see which margins are empty.
  const whole = await svg({ width, height }, ORNAMENTS[name](width, height, random))
    .png()
    .toBuffer();
  const trimmed = sharp(whole).trim({ background: '#00000000', threshold: 0 });
  // Stretches what is left to the full size again, so the size in the index is that of the file.
  return [trimmed.resize(width, height, { fit: 'fill' }), { width, height }];
}

await mkdir(FOLDER, { recursive: true });
const items = [];
// Sorting keeps the index in the same order, however the list is arranged.
for (const file of DECOR_FILES.toSorted()) {
  const [name, extension] = file.split('.');
  const [picture, size] = await draw(name);
  // Ornaments need their transparency, which JPEG can't hold. Any extension except `jpg` is packed
  // as WebP.
  const packed =
    extension === 'jpg'
      ? picture.jpeg({ quality: 80, mozjpeg: true })
      : picture.webp({ quality: 90, effort: 6 });
  // Packed once, so that the hash belongs to exactly the bytes in the file.
  const bytes = await packed.toBuffer();
  await writeFile(`${FOLDER}/${file}`, bytes);
  items.push({ file, sha256: createHash('sha256').update(bytes).digest('hex'), ...size });
}
await writeFile(`${FOLDER}/index.json`, `${JSON.stringify({ items }, null, 2)}\n`);
