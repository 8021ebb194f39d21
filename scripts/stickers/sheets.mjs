// Sheets of all stickers on white and on black, and of the backgrounds cut to both aspects:
// node scripts/stickers/sheets.mjs FOLDER
import { execFileSync } from 'node:child_process';
import { mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import sharp from 'sharp';
import { bakeAll } from './bake-all.mjs';

const [out = '.cache/sticker-sheets'] = process.argv.slice(2);
const filesIn = async (folder) =>
  (await readdir(folder)).filter((name) => name.endsWith('.png')).map((name) => join(folder, name));

async function sheet(
  name,
  pictures,
  { columns, width, height = width, background = '#808080', fit = 'contain' },
) {
  const cells = await Promise.all(
    pictures.map(async (picture, index) => ({
      input: await sharp(picture)
        .resize(width - 8, height - 8, { fit, background: '#0000' })
        .png()
        .toBuffer(),
      left: (index % columns) * width + 4,
      top: Math.floor(index / columns) * height + 4,
    })),
  );
  const size = { width: columns * width, height: Math.ceil(pictures.length / columns) * height };
  await sharp({ create: { ...size, channels: 3, background } })
    .composite(cells)
    .toFile(join(out, `${name}.png`));
}

await mkdir(out, { recursive: true });
const frameOf = (path, frame) =>
  execFileSync('ffmpeg', [
    '-v',
    'error',
    '-i',
    path,
    '-vf',
    `select=eq(n\\,${frame})`,
    '-frames:v',
    '1',
    '-c:v',
    'png',
    '-f',
    'image2pipe',
    '-',
  ]);
const baked = await bakeAll(join(out, 'baked'));
const moving = [0, 7, 14, 22].flatMap((frame) => baked.map(({ path }) => frameOf(path, frame)));
for (const background of ['white', 'black']) {
  await sheet(`stickers-${background}`, await filesIn('assets/stickers'), {
    columns: 13,
    width: 132,
    background,
  });
  await sheet(`moving-${background}`, moving, { columns: baked.length, width: 140, background });
}
const backgrounds = await filesIn('assets/backgrounds');
await sheet('backgrounds-tall', backgrounds, { columns: 8, width: 216, height: 384, fit: 'cover' });
await sheet('backgrounds-wide', backgrounds, { columns: 4, width: 416, height: 234, fit: 'cover' });
