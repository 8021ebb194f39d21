import { readFile } from 'node:fs/promises';
import { jpegOfWidth } from '#media/pictures/upright.ts';

const CARD_THUMB = { width: 240, quality: 70 };

/** Returns a small upright JPEG in Base64, or null when the picture can't be decoded. */
export async function scratchThumbOf(
  path: string,
  read: (path: string) => Promise<Buffer> = readFile,
  { width, quality } = CARD_THUMB,
): Promise<string | null> {
  const bytes = await read(path).catch(() => null);
  return (bytes && (await jpegOfWidth(bytes, width, quality)))?.toString('base64') ?? null;
}
