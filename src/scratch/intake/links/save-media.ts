/** Downloads a page's pictures and videos into a folder, one at a time, so that only one is in memory. */
import { join } from 'node:path';
import { withTimeLimit } from '#kit/time-limit.ts';
import { imageSize } from '#media/pictures/picture-heads.ts';
import { PHOTO_PIXELS_MAX } from '#media/pictures/upright.ts';
import { writeWhole } from '../../run/materials/place.ts';
import { type FetchDeps, fetchMedia } from './network/guarded-fetch.ts';
import { LINK_IMAGE_MIN_WIDTH } from './page-media.ts';

const LINK_IMAGES_MAX = 30;
const LINK_IMAGE_BYTES_MAX = 8 * 2 ** 20;
const LINK_VIDEOS_MAX = 3;
const LINK_VIDEO_BYTES_MAX = 60 * 2 ** 20;
/** Total time for all pictures and videos of a link. */
const LINK_MEDIA_TIMEOUT_MS = 30_000;

const IMAGE_TYPES = new Map([
  ['image/jpeg', 'jpg'],
  ['image/jpg', 'jpg'],
  ['image/png', 'png'],
  ['image/webp', 'webp'],
  ['image/gif', 'gif'],
]);
const VIDEO_TYPES = new Map([
  ['video/mp4', 'mp4'],
  ['video/quicktime', 'mov'],
  ['video/x-m4v', 'm4v'],
]);

export interface SaveOptions {
  dir: string;
  /** Added to the file names. */
  stamp?: string;
  timeoutMs?: number;
}

export interface SavedLinkMedia {
  /** `space` marks a photo of a place's inside or outside. */
  images: { path: string; w: number; h: number; space?: true }[];
  videos: { path: string }[];
}

/** Removes the part of the address that requests a conversion to WebP. */
function plainImageUrl(address: string): string {
  if (!URL.canParse(address)) return address;
  const url = new URL(address);
  for (const key of ['format', 'fm']) {
    if (url.searchParams.get(key)?.toLowerCase() === 'webp') url.searchParams.delete(key);
  }
  return url.href;
}

/** Skips files that don't arrive in time or can't be used. Rejects only when a file can't be written. */
export function saveLinkMedia(
  images: readonly (string | { src: string; space?: boolean })[],
  videos: readonly string[],
  deps: FetchDeps,
  { dir, stamp = Date.now().toString(36), timeoutMs = LINK_MEDIA_TIMEOUT_MS }: SaveOptions,
): Promise<SavedLinkMedia> {
  const stem = `link-${stamp.replace(/[^\w-]/g, '').slice(0, 16) || 'x'}`;

  async function save(number: string, { bytes, ext }: { bytes: Buffer; ext: string }): Promise<string> {
    const path = join(dir, `${stem}-${number}.${ext}`);
    await writeWhole(path, bytes);
    return path;
  }

  return withTimeLimit(timeoutMs, undefined, async (signal) => {
    const saved: SavedLinkMedia = { images: [], videos: [] };
    for (const entry of images) {
      if (saved.images.length === LINK_IMAGES_MAX || signal.aborted) break;
      const { src, space } = typeof entry === 'string' ? { src: entry, space: false } : entry;
      const image = await fetchMedia(plainImageUrl(src), IMAGE_TYPES, LINK_IMAGE_BYTES_MAX, deps, signal);
      const size = image && imageSize(image.bytes);
      if (!size || size.width < LINK_IMAGE_MIN_WIDTH || size.width * size.height > PHOTO_PIXELS_MAX) continue;
      const file = { path: await save(`${saved.images.length}`, image), w: size.width, h: size.height };
      saved.images.push(space ? { ...file, space } : file);
    }
    for (const address of videos) {
      if (saved.videos.length === LINK_VIDEOS_MAX || signal.aborted) break;
      const video = await fetchMedia(address, VIDEO_TYPES, LINK_VIDEO_BYTES_MAX, deps, signal);
      if (video) saved.videos.push({ path: await save(`v${saved.videos.length}`, video) });
    }
    return saved;
  });
}
