import { readFile } from 'node:fs/promises';
import { shrinkPicture, uprightSize } from '#media/pictures/upright.ts';

const THUMB_WIDTH = 240;
const THUMB_QUALITY = 70;

/** A small upright JPEG in Base64; null for what doesn't decode. */
export async function scratchThumbOf(
  path: string,
  read: (path: string) => Promise<Buffer> = readFile,
  width = THUMB_WIDTH,
): Promise<string | null> {
  const bytes = await read(path).catch(() => null);
  const size = bytes && uprightSize(bytes);
  if (!size) return null;
  const edge = width * Math.max(1, size.height / size.width);
  const small = await shrinkPicture(bytes, { edge, qualities: [THUMB_QUALITY], bytesMax: Infinity });
  return typeof small === 'string' ? null : small.jpeg.toString('base64');
}
