/**
 * Converts photos that can be read but not used, such as GIFs or photos with 48 megapixels, to smaller JPEGs. Otherwise
 * a photo that the user saw accepted would be left out of the video later.
 */
import { readPlainFile } from '#kit/read-plain-file.ts';
import { isJpeg, isPng, sniffImage } from '#media/pictures/picture-heads.ts';
import { shrinkPicture, tellsOrigin, uprightSize } from '#media/pictures/upright.ts';
import { MAX_PIXELS } from '../../run/materials/material-gate.ts';
import { PHOTO_FILE_MAX } from './shrink-photos.ts';

/** Pixels. Large enough to zoom into a landscape photo that fills the frame's height. */
const COPY_EDGE = 4096;
const COPY_QUALITIES = [92, 85, 75, 60];

interface UsablePhoto {
  bytes: Buffer;
  /** Based on the content, not on the file's name. */
  extension: '.jpg' | '.png' | '.webp';
}

function plainExtensionOf(bytes: Buffer): UsablePhoto['extension'] | null {
  if (isJpeg(bytes)) return '.jpg';
  if (isPng(bytes)) return '.png';
  const { format, animated } = sniffImage(bytes);
  return format === 'webp' && !animated ? '.webp' : null;
}

/**
 * Returns the file's own bytes if they can be used, else those of a copy. Returns null for an unreadable photo. One that is
 * sent away tells nothing of where it was taken.
 */
export async function usablePhoto(
  path: string,
  { bytesMax = PHOTO_FILE_MAX, isSent = false } = {},
): Promise<UsablePhoto | null> {
  const bytes = await readPlainFile(path, PHOTO_FILE_MAX);
  if (typeof bytes === 'string') return null;
  const size = uprightSize(bytes);
  if (!size) return null;
  const extension = plainExtensionOf(bytes);
  const fits = bytes.length <= bytesMax && size.width * size.height <= MAX_PIXELS;
  if (extension && fits && !(isSent && (await tellsOrigin(bytes).catch(() => true))))
    return { bytes, extension };
  const copy = await shrinkPicture(bytes, { edge: COPY_EDGE, qualities: COPY_QUALITIES, bytesMax });
  return typeof copy === 'string' ? null : { bytes: copy.jpeg, extension: '.jpg' };
}
