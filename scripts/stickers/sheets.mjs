// Sheets of all stickers on white and on black, and of the backgrounds cut to both aspects:
// node scripts/stickers/sheets.mjs FOLDER
import { execFileSync } from 'node:child_process';
import { mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { contactSheet } from '../contact-sheet.mjs';
import { bakeAll } from './bake-all.mjs';

const [out = '.cache/sticker-sheets'] = process.argv.slice(2);
const filesIn = async (folder) =>
  (await readdir(folder)).filter((name) => name.endsWith('.png')).map((name) => join(folder, name));

const sheet = (name, pictures, layout) => contactSheet(join(out, `${name}.png`), pictures, layout);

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
