/**
 * Reading accepts more than the bake and the server do: GIFs, any file name, a phone's 48 megapixels. Such a photo is
 * used as a smaller JPEG, so that none that the user saw accepted is left out later.
 */
import { readPlainFile } from '#kit/read-plain-file.ts';
import { isJpeg, isPng, sniffImage } from '#media/pictures/picture-heads.ts';
import { shrinkPicture, uprightSize } from '#media/pictures/upright.ts';
import { MAX_PIXELS } from '../../run/materials/material-gate.ts';
import { PHOTO_FILE_MAX } from './shrink-photos.ts';

/** Leaves room to move in on a landscape photo that fills the frame's height. */
const COPY_EDGE = 4096;
const COPY_QUALITIES = [92, 85, 75, 60];

interface UsablePhoto {
  bytes: Buffer;
  /** By the content, whatever the file was called. */
  extension: '.jpg' | '.png' | '.webp';
}

function plainExtensionOf(bytes: Buffer): UsablePhoto['extension'] | null {
  if (isJpeg(bytes)) return '.jpg';
  if (isPng(bytes)) return '.png';
  const { format, animated } = sniffImage(bytes);
  return format === 'webp' && !animated ? '.webp' : null;
}

/** The file's own bytes where they will do, else the copy's. Null for what is no readable photo. */
export async function usablePhoto(path: string, bytesMax = PHOTO_FILE_MAX): Promise<UsablePhoto | null> {
  const bytes = await readPlainFile(path, PHOTO_FILE_MAX);
  if (typeof bytes === 'string') return null;
  const size = uprightSize(bytes);
  if (!size) return null;
  const extension = plainExtensionOf(bytes);
  if (extension && bytes.length <= bytesMax && size.width * size.height <= MAX_PIXELS) {
    return { bytes, extension };
  }
  const copy = await shrinkPicture(bytes, { edge: COPY_EDGE, qualities: COPY_QUALITIES, bytesMax });
  return typeof copy === 'string' ? null : { bytes: copy.jpeg, extension: '.jpg' };
}
