/** Shrinks the user's photos to a size that can be sent to the page and, in a plan request, to the server. */
import { readPlainFile } from '#kit/read-plain-file.ts';
import { type ShrinkLimits, shrinkPicture } from '#media/pictures/upright.ts';
import {
  PAGES_MAX,
  SCRATCH_PHOTO_BYTES_MAX,
  SCRATCH_PHOTOS_MAX,
  type ShrinkResult,
} from '#shared/scratch/read-types.ts';

export const PHOTO_FILE_MAX = 40 * 2 ** 20;

const PHOTO_LIMITS: ShrinkLimits = {
  edge: 512,
  qualities: [70, 60, 50, 40, 30, 20],
  bytesMax: SCRATCH_PHOTO_BYTES_MAX,
};

/** The print in a photographed bulletin must stay readable. The server has the same limits. */
const PAGE_LIMITS: ShrinkLimits = { edge: 2000, qualities: [85, 78, 70, 62, 54, 46], bytesMax: 2 ** 20 };

/** Files are processed one after another, so that only one is in memory. A failure affects only its own file. */
async function shrinkFiles(paths: readonly unknown[], most: number, limits: ShrinkLimits) {
  const result: ShrinkResult = {
    ok: true,
    photos: [],
    failed: [],
    dropped: Math.max(0, paths.length - most),
  };
  for (const [index, path] of paths.slice(0, most).entries()) {
    const bytes = await readPlainFile(path, PHOTO_FILE_MAX);
    const shrunk = typeof bytes === 'string' ? bytes : await shrinkPicture(bytes, limits);
    if (typeof shrunk === 'string') {
      result.failed.push({ index, reason: shrunk });
    } else {
      const { jpeg, width, height } = shrunk;
      result.photos.push({ index, base64: jpeg.toString('base64'), width, height });
    }
  }
  return result;
}

export const shrinkPhotos = (paths: readonly unknown[]) =>
  shrinkFiles(paths, SCRATCH_PHOTOS_MAX, PHOTO_LIMITS);

/** Shrinks photos of a church's bulletin or notice. */
export const shrinkPages = (paths: readonly unknown[]) => shrinkFiles(paths, PAGES_MAX, PAGE_LIMITS);
