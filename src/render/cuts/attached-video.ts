import { existsSync } from 'node:fs';
import type { RenderPayload } from '#shared/render/render-payload.ts';

/**
 * Finds the video attached before or after a clip. `isAllowed` checks that the path is a file of the user's library.
 */
export function createAttachedVideoPick(isAllowed: (path: string) => boolean) {
  return function pickAttachedVideo(video: RenderPayload['introVideo']): string | null {
    return video && isAllowed(video.path) && existsSync(video.path) ? video.path : null;
  };
}
