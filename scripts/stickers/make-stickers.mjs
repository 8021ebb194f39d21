// Makes the built-in stickers and the small pictures of the moving ones: node scripts/stickers/make-stickers.mjs.
// The picker shows them by file name, and projects name them by it: add at a list's end, and never take one out.
import { mkdir, mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { scratchPackage } from '../scratch-package.mjs';
import { bakeAll } from './bake-all.mjs';
import { BARE, OWN_STICKERS } from './own-stickers.mjs';

const FOLDER = 'assets/stickers';
const SIDE = 512;
const SMALL_SIDE = 72;
const EMOJI =
  '😂🤣😀😊😍🥰😘😎🤩🥳😋😜😅🥹🥺😭😢😱😮😳🤯🤔🤨🙄😏😡😤😴🤫🫢🤑😇' +
  '👍👎👏🙏💪👌✌👋🫶👉👈👆👇👀❤💕💔💯💥💦💢💤🔥✨⭐⚡🎉🎁🎂🏆👑💡💰📌📢🔔🚨⚠✅❌❓❗⏰🎵☕🌸🐶🐱';

const svgOf = (viewBox, side, body) =>
  sharp(
    Buffer.from(
      `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${viewBox}" width="${side}" height="${side}">${body}</svg>`,
    ),
  );
const write = (picture, name) =>
  picture.png({ palette: true, effort: 10, compressionLevel: 9 }).toFile(join(FOLDER, `${name}.png`));
const numbered = (letter, index) => `${letter}${String(index + 1).padStart(3, '0')}`;

/** Adds a white edge, as of a sticker cut from its sheet, and a faint shadow that makes the edge visible on white. */
const CUT_OUT = `<filter id="cut" filterUnits="userSpaceOnUse" x="-320" y="-320" width="640" height="640">
  <feGaussianBlur in="SourceAlpha" stdDeviation="8"/>
  <feColorMatrix values="0 0 0 0 1  0 0 0 0 1  0 0 0 0 1  0 0 0 40 -2.4" result="edge"/>
  <feGaussianBlur stdDeviation="3.5"/><feOffset dy="2"/>
  <feColorMatrix values="0 0 0 0 0  0 0 0 0 0  0 0 0 0 0  0 0 0 .35 0"/>
  <feMerge><feMergeNode/><feMergeNode in="edge"/><feMergeNode in="SourceGraphic"/></feMerge></filter>`;

await mkdir(join(FOLDER, 'animated'), { recursive: true });

for (const [index, [name, drawing]] of Object.entries(OWN_STICKERS).entries()) {
  const edge = BARE.includes(name) ? '' : 'filter="url(#cut)"';
  const body = `${CUT_OUT}<g stroke-linejoin="round" stroke-linecap="round" ${edge}>${drawing}</g>`;
  const large = await svgOf('-320 -320 640 640', 1600, body).png().toBuffer();
  const fitted = sharp(large).trim({ threshold: 1 }).resize(SIDE, SIDE, { fit: 'inside' });
  await write(fitted, `${numbered('a', index)}-${name}`);
}

const vectors = await scratchPackage('@iconify-json/noto', '1.2.9');
const [{ icons }, names] = await Promise.all(
  ['icons.json', 'chars.json'].map(async (file) => JSON.parse(await readFile(join(vectors, file), 'utf8'))),
);
/** The gradient of these faces inherits a wrong transform, which would turn them orange. */
const FAULTY = ['🤔', '🫢'];
const mended = (body) =>
  body.replace(/<radialGradient id="\w+"(?= cy="62\.\d+"[^>]* href=)/, '$& gradientTransform="scale(1)"');
for (const [index, emoji] of [...EMOJI].entries()) {
  const code = emoji.codePointAt(0).toString(16);
  const { body } = icons[names[code]];
  await write(
    svgOf('0 0 128 128', SIDE, FAULTY.includes(emoji) ? mended(body) : body),
    `${numbered('e', index)}-${code}`,
  );
}

const workDir = await mkdtemp(join(tmpdir(), 'stickers-'));
for (const { id, path } of await bakeAll(workDir)) {
  const clear = { background: '#0000', fit: 'contain' };
  await write(sharp(path).trim({ threshold: 1 }).resize(SMALL_SIDE, SMALL_SIDE, clear), `animated/${id}`);
}
await rm(workDir, { recursive: true });
