import { existsSync } from 'node:fs';
import { asRecord } from '#shared/record.ts';

/**
 * Finds the video attached before or after a clip. `isAllowed` checks that the path is a file of the user's library.
 */
export function createAttachedVideoPick(isAllowed: (path: string) => boolean) {
  return function pickAttachedVideo(video: unknown): string | null {
    const path = asRecord(video)?.path;
    return typeof path === 'string' && path && isAllowed(path) && existsSync(path) ? path : null;
  };
}
