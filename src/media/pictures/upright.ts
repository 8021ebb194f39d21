/**
 * Decodes photos as they are seen: turned by their EXIF orientation, with transparent parts on white. The image library
 * is loaded at its first use and works outside the event loop.
 */
import { createRequire } from 'node:module';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { Size } from '#shared/render/render-types.ts';
import { exifOrientation } from '../image-orientation.ts';
import { imageSize } from './picture-heads.ts';

/** Takes about 200 MB as a bitmap. */
export const PHOTO_PIXELS_MAX = 50_000_000;
/** The longest side of a picture that was converted for the library. */
export const CONVERTED_EDGE = 4096;

export interface ShrinkLimits {
  /** Longest allowed side in pixels. Smaller pictures are never enlarged. */
  edge: number;
  /** JPEG qualities to try in order, until the result has at most `bytesMax`. */
  qualities: readonly number[];
  bytesMax: number;
}

/** Each pixel has four bytes for red, green, blue and alpha. Pixels are stored row by row. */
export interface Bitmap extends Size {
  bitmap: Buffer;
}

type PictureFailure = 'size' | 'failed';

/** Reads only the header. Returns null for anything but a PNG, JPEG, WebP or GIF. */
export function uprightSize(bytes: Buffer): Size | null {
  const size = imageSize(bytes);
  if (!size?.width || !size.height) return null;
  return exifOrientation(bytes) >= 5 ? { width: size.height, height: size.width } : size;
}

/**
 * Loading the library in one step would block the event loop for more than a tenth of a second, so its parts are loaded
 * in turn.
 */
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
    // Other systems and versions have other parts. If something is really missing, the library's own import fails.
  }
  return (await import('sharp')).default;
}

let loading: ReturnType<typeof loadInTurns> | undefined;
const loadSharp = () => (loading ??= loadInTurns());

/**
 * The header decides what is decoded, because the library supports more formats than an untrusted file should reach.
 */
async function decode(bytes: Buffer, sizeFor: (size: Size) => Size): Promise<Bitmap | PictureFailure> {
  const size = uprightSize(bytes);
  if (!size) return 'failed';
  if (size.width * size.height > PHOTO_PIXELS_MAX) return 'size';
  const sharp = await loadSharp();
  try {
    const { data, info } = await sharp(bytes, {
      autoOrient: exifOrientation(bytes) > 1,
      // Many cameras write small errors that every viewer ignores. Only truncated pictures are refused.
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

/** Returns the pixels of a picture, or of a copy that is `width` wide. Returns null when it can't be decoded. */
export async function bitmapOf(bytes: Buffer, width?: number): Promise<Bitmap | null> {
  const decoded = await decode(bytes, (size) => scaled(size, (width ?? size.width) / size.width));
  return typeof decoded === 'string' ? null : decoded;
}

/** Returns a JPEG within the limits, without EXIF data. For a moving picture, it holds the first frame. */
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

/** Whether a picture tells more than it shows, such as where it was taken, and with which phone. */
export async function tellsOrigin(bytes: Buffer): Promise<boolean> {
  const sharp = await loadSharp();
  const { exif, xmp, iptc } = await sharp(bytes).metadata();
  return Boolean(exif || xmp || iptc);
}

/** Returns a JPEG that is `width` wide, or less for a narrower picture. Returns null when it can't be decoded. */
export async function jpegOfWidth(bytes: Buffer, width: number, quality: number): Promise<Buffer | null> {
  const size = uprightSize(bytes);
  if (!size) return null;
  const edge = (Math.max(size.width, size.height) * width) / size.width;
  const shrunk = await shrinkPicture(bytes, { edge, qualities: [quality], bytesMax: Infinity });
  return typeof shrunk === 'string' ? null : shrunk.jpeg;
}

/** Number of colours across the added room. */
const ROOM_COLOURS = 12;
/** Colours further apart than this, in RGB, are no backdrop but things that end at the picture's edge. */
const BACKDROP_SPREAD = 50;

/**
 * Returns the picture as a JPEG with `height` more pixels above it. They continue a backdrop along the upper edge, as if
 * it were out of focus. Anything else there would become stripes, so the room gets one colour. Returns null when the
 * picture can't be decoded.
 */
export async function withRoomAbove(bytes: Buffer, height: number, quality: number): Promise<Buffer | null> {
  const picture = await bitmapOf(bytes);
  if (!picture) return null;
  const { bitmap, width } = picture;
  const sharp = await loadSharp();
  const raw = (data: Buffer, size: Size) => sharp(data, { raw: { ...size, channels: 4 } });
  const edge = { left: 0, top: 0, width, height: Math.min(picture.height, Math.ceil(width / 100)) };
  const colours = await raw(bitmap, picture)
    .extract(edge)
    .resize({ width: ROOM_COLOURS, height: 1, fit: 'fill' })
    .raw()
    .toBuffer();
  const across = raw(colours, { width: ROOM_COLOURS, height: 1 });
  const { channels } = await across.stats();
  const [r, g, b] = channels.map(({ mean }) => mean);
  const raised = raw(bitmap, picture).extend({ top: height, background: { r, g, b } });
  if (Math.hypot(...channels.map(({ stdev }) => stdev)) <= BACKDROP_SPREAD) {
    const input = await across.resize({ width, height, fit: 'fill', kernel: 'cubic' }).png().toBuffer();
    raised.composite([{ input, left: 0, top: 0 }]);
  }
  return raised.jpeg({ quality }).toBuffer();
}

/** Matches the name in a profile of ordinary screens, which is stored with one or two bytes for each letter. */
const SCREEN_PROFILE = /s\0?R\0?G\0?B/;

/**
 * Returns a PNG or JPEG in the colours of ordinary screens, or null when the picture has them already. Phones, printing
 * programs and screenshots use others and describe them in a profile. Browsers follow it, but ffmpeg doesn't.
 */
export async function inScreenColours(bytes: Buffer): Promise<Buffer | null> {
  if (!uprightSize(bytes)) return null;
  const sharp = await loadSharp();
  const picture = sharp(bytes, { autoOrient: true, limitInputPixels: PHOTO_PIXELS_MAX });
  const { format, space, icc } = await picture.metadata();
  const hasOwnColours = icc && !SCREEN_PROFILE.test(icc.toString('latin1'));
  if (space !== 'cmyk' && !hasOwnColours) return null;
  picture
    .resize({ width: CONVERTED_EDGE, height: CONVERTED_EDGE, fit: 'inside', withoutEnlargement: true })
    .toColourspace('srgb');
  return format === 'jpeg'
    ? picture.jpeg({ quality: 95, chromaSubsampling: '4:4:4' }).toBuffer()
    : picture.png().toBuffer();
}

/**
 * Whether every version of ffmpeg draws the picture correctly: it needs no turning, and has no transparency or colour
 * profile.
 */
export async function isPlainPicture(bytes: Buffer): Promise<boolean> {
  if (!uprightSize(bytes) || exifOrientation(bytes) > 1) return false;
  const sharp = await loadSharp();
  const facts = await sharp(bytes)
    .metadata()
    .catch(() => null);
  if (facts?.format !== 'jpeg' && facts?.format !== 'png') return false;
  return facts.space === 'srgb' && !facts.hasAlpha && !facts.hasProfile;
}
