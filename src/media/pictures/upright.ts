/**
 * Photos as they are seen: turned by their EXIF mark, as ffmpeg turns them, and with clear parts on white. The image
 * library is loaded at the first use and works off the event loop.
 */
import { createRequire } from 'node:module';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { Size } from '#shared/render/render-types.ts';
import { exifOrientation } from '../image-orientation.ts';
import { imageSize } from './picture-heads.ts';

/** About 200 MB as a bitmap. */
export const PHOTO_PIXELS_MAX = 50_000_000;

export interface ShrinkLimits {
  /** The longer side at most; a smaller picture is never enlarged. */
  edge: number;
  /** JPEG qualities, tried in this order until the result has at most `bytesMax`. */
  qualities: readonly number[];
  bytesMax: number;
}

/** Red, green, blue and alpha for each pixel, row by row. */
export interface Bitmap extends Size {
  bitmap: Buffer;
}

type PictureFailure = 'size' | 'failed';

/** From the header alone. Null for anything but a PNG, JPEG, WebP or GIF. */
export function uprightSize(bytes: Buffer): Size | null {
  const size = imageSize(bytes);
  if (!size?.width || !size.height) return null;
  return exifOrientation(bytes) >= 5 ? { width: size.height, height: size.width } : size;
}

/** Loaded in one go, the library holds the event loop up for more than a tenth of a second. */
const SHARP_PIECES = [
  'semver',
  'detect-libc',
  '@img/colour',
  `@img/sharp-${process.platform}-${process.arch}/sharp.node`,
];

async function loadInTurns() {
  try {
    const ownRequire = createRequire(createRequire(import.meta.url).resolve('sharp'));
    for (const piece of SHARP_PIECES) {
      ownRequire(piece);
      await nextTurn();
    }
  } catch {
    // Another system or version is made of other pieces. The library itself tells what it lacks.
  }
  return (await import('sharp')).default;
}

let loading: ReturnType<typeof loadInTurns> | undefined;
const loadSharp = () => (loading ??= loadInTurns());

/** The header decides what is decoded at all: the library knows more formats than a stranger's file should reach. */
async function decode(bytes: Buffer, sizeFor: (size: Size) => Size): Promise<Bitmap | PictureFailure> {
  const size = uprightSize(bytes);
  if (!size) return 'failed';
  if (size.width * size.height > PHOTO_PIXELS_MAX) return 'size';
  const sharp = await loadSharp();
  try {
    const { data, info } = await sharp(bytes, {
      autoOrient: exifOrientation(bytes) > 1,
      // Many cameras write small faults that every viewer passes over; only a picture that breaks off is refused.
      failOn: 'truncated',
      limitInputPixels: PHOTO_PIXELS_MAX,
    })
      .resize({ ...sizeFor(size), fit: 'fill' })
      .flatten({ background: 'white' })
      .toColourspace('srgb')
      .ensureAlpha()
      .raw({ depth: 'uchar' })
      .toBuffer({ resolveWithObject: true });
    return { bitmap: data, width: info.width, height: info.height };
  } catch {
    return 'failed';
  }
}

const scaled = ({ width, height }: Size, scale: number): Size => ({
  width: Math.max(1, Math.round(width * scale)),
  height: Math.max(1, Math.round(height * scale)),
});

/** The pixels of a picture, or of a copy of it that is `width` wide. Null when it doesn't decode. */
export async function bitmapOf(bytes: Buffer, width?: number): Promise<Bitmap | null> {
  const decoded = await decode(bytes, (size) => scaled(size, (width ?? size.width) / size.width));
  return typeof decoded === 'string' ? null : decoded;
}

/** A JPEG within the limits, without the camera's notes. Of a moving picture, its first frame. */
export async function shrinkPicture(
  bytes: Buffer,
  { edge, qualities, bytesMax }: ShrinkLimits,
): Promise<(Size & { jpeg: Buffer }) | PictureFailure> {
  const decoded = await decode(bytes, (size) =>
    scaled(size, Math.min(1, edge / Math.max(size.width, size.height))),
  );
  if (typeof decoded === 'string') return decoded;
  const { bitmap, width, height } = decoded;
  const sharp = await loadSharp();
  for (const quality of qualities) {
    const jpeg = await sharp(bitmap, { raw: { width, height, channels: 4 } })
      .jpeg({ quality })
      .toBuffer()
      .catch(() => null);
    if (!jpeg) return 'failed';
    if (jpeg.length <= bytesMax) return { jpeg, width, height };
  }
  return 'size';
}

/** A JPEG that is `width` wide, or as wide as a narrower picture. Null when it doesn't decode. */
export async function jpegOfWidth(bytes: Buffer, width: number, quality: number): Promise<Buffer | null> {
  const size = uprightSize(bytes);
  if (!size) return null;
  const edge = (Math.max(size.width, size.height) * width) / size.width;
  const shrunk = await shrinkPicture(bytes, { edge, qualities: [quality], bytesMax: Infinity });
  return typeof shrunk === 'string' ? null : shrunk.jpeg;
}

/** Whether every ffmpeg draws it as it is seen: nothing to turn, nothing clear, and no colour profile to heed. */
export async function isPlainPicture(bytes: Buffer): Promise<boolean> {
  if (!uprightSize(bytes) || exifOrientation(bytes) > 1) return false;
  const sharp = await loadSharp();
  const facts = await sharp(bytes)
    .metadata()
    .catch(() => null);
  if (facts?.format !== 'jpeg' && facts?.format !== 'png') return false;
  return facts.space === 'srgb' && !facts.hasAlpha && !facts.hasProfile;
}
