// Draws the icons of the packed application, assets/icons, from the page's own.
import { mkdir, writeFile } from 'node:fs/promises';
import sharp from 'sharp';

const SOURCE = 'src/ui/public/icon.svg';
const SOURCE_SIZE = 64;
const ICO_SIZES = [16, 24, 32, 48, 64, 128, 256];
const ICNS_SIZES = { ic11: 32, ic12: 64, ic07: 128, ic08: 256, ic09: 512, ic10: 1024 };
/** The share of an icon that stays empty on each side, as usual on macOS. */
const MAC_MARGIN = 0.1;

function drawn(size, margin = 0) {
  const inner = size - 2 * margin;
  return sharp(SOURCE, { density: (72 * inner) / SOURCE_SIZE })
    .resize(inner, inner)
    .extend({ top: margin, bottom: margin, left: margin, right: margin, background: '#0000' })
    .png({ compressionLevel: 9 })
    .toBuffer();
}

async function ico() {
  const pictures = await Promise.all(ICO_SIZES.map((size) => drawn(size)));
  const head = Buffer.alloc(6 + 16 * pictures.length);
  head.writeUInt16LE(1, 2);
  head.writeUInt16LE(pictures.length, 4);
  let offset = head.length;
  for (const [index, picture] of pictures.entries()) {
    const at = 6 + 16 * index;
    // Writes width and height, where 0 means 256, and then one plane of 32 bits per pixel.
    head.fill(ICO_SIZES[index] % 256, at, at + 2);
    head.writeUInt16LE(1, at + 4);
    head.writeUInt16LE(32, at + 6);
    head.writeUInt32LE(picture.length, at + 8);
    head.writeUInt32LE(offset, at + 12);
    offset += picture.length;
  }
  return Buffer.concat([head, ...pictures]);
}

function chunk(type, body) {
  const head = Buffer.alloc(8, type);
  head.writeUInt32BE(8 + body.length, 4);
  return Buffer.concat([head, body]);
}

async function icns() {
  const chunks = Object.entries(ICNS_SIZES).map(async ([type, size]) =>
    chunk(type, await drawn(size, Math.round(size * MAC_MARGIN))),
  );
  return chunk('icns', Buffer.concat(await Promise.all(chunks)));
}

await mkdir('assets/icons', { recursive: true });
await writeFile('assets/icons/app.ico', await ico());
await writeFile('assets/icons/app.icns', await icns());
