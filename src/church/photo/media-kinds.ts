/** Lists the files that can be used in a photo video. */
import { extensionOf } from '#shared/limits.ts';
import type { MediaKind } from '../photo-stage/plan/stage-plan.ts';

export const HEIC_EXTENSIONS = ['heic', 'heif'];
export const PHOTO_EXTENSIONS = ['jpg', 'jpeg', 'png', 'webp', ...HEIC_EXTENSIONS];
export const CLIP_EXTENSIONS = ['mp4', 'mov', 'm4v', 'webm'];
/** Most files in one request. */
export const LOOK_MAX_FILES = 100;

export function kindOfFile(file: string): MediaKind | null {
  const extension = extensionOf(file);
  if (PHOTO_EXTENSIONS.includes(extension)) return 'photo';
  return CLIP_EXTENSIONS.includes(extension) ? 'video' : null;
}
