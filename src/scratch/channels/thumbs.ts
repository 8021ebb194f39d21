import { readFile } from 'node:fs/promises';
import { jpegOfWidth } from '#media/pictures/upright.ts';

const THUMB_WIDTH = 240;
const THUMB_QUALITY = 70;

/** A small upright JPEG in Base64; null for what doesn't decode. */
export async function scratchThumbOf(
  path: string,
  read: (path: string) => Promise<Buffer> = readFile,
): Promise<string | null> {
  const bytes = await read(path).catch(() => null);
  return (bytes && (await jpegOfWidth(bytes, THUMB_WIDTH, THUMB_QUALITY)))?.toString('base64') ?? null;
}
