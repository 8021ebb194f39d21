/** Reads format, size and animation of a picture from its first bytes, without decoding it. */
import { hasLetters, type ReadPart, readParts } from '#kit/read-parts.ts';
import type { Size } from '#shared/render/render-types.ts';
import { readImageOrientation } from '../image-orientation.ts';

const HEIC_BRANDS = ['heic', 'heix', 'heim', 'heis', 'hevc', 'hevx', 'mif1', 'msf1'];
const WEBP_CHUNKS = ['VP8 ', 'VP8L', 'VP8X'];
const WEBP_FLAGS = { at: 20, animated: 0x02, alpha: 0x10 };
const MAX_JPEG_SEGMENTS = 4096;

export const isPng = (head: Buffer) => hasLetters(head, '\x89PNG\r\n\x1a\n');
export const isJpeg = (head: Buffer) => hasLetters(head, '\xff\xd8\xff');
const isGif = (head: Buffer) => hasLetters(head, 'GIF87a') || hasLetters(head, 'GIF89a');

function webpChunkOf(head: Buffer): string | undefined {
  const isWebp = hasLetters(head, 'RIFF') && hasLetters(head, 'WEBP', 8);
  return isWebp ? WEBP_CHUNKS.find((chunk) => hasLetters(head, chunk, 12)) : undefined;
}

const hasWebpFlag = (head: Buffer, flag: number) =>
  webpChunkOf(head) === 'VP8X' && ((head[WEBP_FLAGS.at] ?? 0) & flag) !== 0;

export const isOpaqueWebp = (head: Buffer) =>
  webpChunkOf(head) !== 'VP8L' && !hasWebpFlag(head, WEBP_FLAGS.alpha);

export type ConvertedFormat = 'webp' | 'gif' | 'heic';

/** Recognises the formats that must be converted. For a GIF, the whole file is needed to tell whether it moves. */
export function sniffImage(bytes: Buffer): { format: ConvertedFormat | null; animated: boolean } {
  if (webpChunkOf(bytes)) return { format: 'webp', animated: hasWebpFlag(bytes, WEBP_FLAGS.animated) };
  if (isGif(bytes)) return { format: 'gif', animated: gifDelaysMs(bytes).length > 1 };
  const isHeic = hasLetters(bytes, 'ftyp', 4) && HEIC_BRANDS.some((brand) => hasLetters(bytes, brand, 8));
  return { format: isHeic ? 'heic' : null, animated: false };
}

/** Returns the delay of each image in a GIF, as far as its blocks are readable. */
export function gifDelaysMs(gif: Buffer): number[] {
  const colourTableBytes = (flags = 0) => (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0);
  const behindSubBlocks = (from: number) => {
    let at = from;
    while (gif[at]) at += gif[at]! + 1;
    return at + 1;
  };
  const delays: number[] = [];
  let pending = 0;
  let at = 13 + colourTableBytes(gif[10]);
  for (;;) {
    if (gif[at] === 0x21) {
      const isControl = gif[at + 1] === 0xf9 && at + 6 <= gif.length && gif[at + 2]! >= 4;
      if (isControl) pending = gif.readUInt16LE(at + 4) * 10;
      at = behindSubBlocks(at + 2);
    } else if (gif[at] === 0x2c && at + 10 <= gif.length) {
      delays.push(pending);
      pending = 0;
      at = behindSubBlocks(at + 10 + colourTableBytes(gif[at + 9]) + 1);
    } else {
      return delays;
    }
  }
}

/** Reads the size of a WebP or a GIF. */
export function imageDimensions(head: Buffer): Size | null {
  const chunk = webpChunkOf(head);
  if (chunk === 'VP8X' && head.length >= 30) {
    return { width: 1 + head.readUIntLE(24, 3), height: 1 + head.readUIntLE(27, 3) };
  }
  if (chunk === 'VP8 ' && head.length >= 30 && hasLetters(head, '\x9d\x01\x2a', 23)) {
    return { width: head.readUInt16LE(26) & 0x3fff, height: head.readUInt16LE(28) & 0x3fff };
  }
  if (chunk === 'VP8L' && head.length >= 25 && head[20] === 0x2f) {
    const bits = head.readUInt32LE(21);
    return { width: (bits & 0x3fff) + 1, height: ((bits >>> 14) & 0x3fff) + 1 };
  }
  return isGif(head) && head.length >= 10
    ? { width: head.readUInt16LE(6), height: head.readUInt16LE(8) }
    : null;
}

const isJpegFrame = (marker: number) => marker >> 4 === 0xc && ![0xc4, 0xc8, 0xcc].includes(marker);

/** Throws when the file ends too early. */
function jpegDimensions(read: ReadPart): Size | null {
  let at = 2;
  for (let step = 0; step < MAX_JPEG_SEGMENTS; step += 1) {
    const segment = read(at, 9);
    const marker = segment.readUInt8(1);
    if (segment[0] !== 0xff || marker === 0xd9 || marker === 0xda) return null;
    if (isJpegFrame(marker)) return { width: segment.readUInt16BE(7), height: segment.readUInt16BE(5) };
    // Fill bytes and some markers have no length, all others do.
    if (marker === 0xff) at += 1;
    else if (marker === 0x01 || (marker >= 0xd0 && marker <= 0xd8)) at += 2;
    else if (segment.readUInt16BE(2) < 2) return null;
    else at += 2 + segment.readUInt16BE(2);
  }
  return null;
}

function pngOrJpegDimensions(read: ReadPart): Size | null {
  const head = read(0, 24);
  if (isJpeg(head)) return jpegDimensions(read);
  const hasHeader = isPng(head) && hasLetters(head, 'IHDR', 12);
  return hasHeader ? { width: head.readUInt32BE(16), height: head.readUInt32BE(20) } : null;
}

/** Returns the stored size of a PNG or JPEG file. */
export const rasterDimensions = (path: string): Size | null => readParts(path, pngOrJpegDimensions);

/** Returns the stored size of a PNG, JPEG, WebP or GIF from its bytes, or null for other formats. */
export function imageSize(bytes: Buffer): Size | null {
  try {
    return (
      imageDimensions(bytes) ?? pngOrJpegDimensions((from, length) => bytes.subarray(from, from + length))
    );
  } catch {
    return null;
  }
}

/** Returns the size at which a PNG or JPEG file is shown. The sides of a photo taken sideways are swapped. */
export function readImageHeadDimensions(path: string): Size | null {
  const size = rasterDimensions(path);
  if (!size?.width || !size.height) return null;
  return readImageOrientation(path) >= 5 ? { width: size.height, height: size.width } : size;
}

/** Returns the ffmpeg demuxer for a PNG, JPEG or WebP. Without it, ffmpeg would read a "%" in the name as a pattern. */
export function readDemuxer(path: string): string | null {
  return readParts(path, (read) => {
    const head = read(0, 16);
    if (isPng(head)) return 'png_pipe';
    return isJpeg(head) ? 'jpeg_pipe' : webpChunkOf(head) ? 'webp_pipe' : null;
  });
}
