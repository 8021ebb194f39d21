import { existsSync } from 'node:fs';
import { asRecord } from '../shared/record.ts';
import type { RenderPayload } from './render-payload.ts';

/** Finds the videos that stand before and behind a clip. `isAllowed`: the path is a file of the user's library. */
export function createAttachedVideos(isAllowed: (path: string) => boolean) {
  const pickAttachedVideo = (video: unknown): string | null => {
    const path = asRecord(video)?.path;
    return typeof path === 'string' && path && isAllowed(path) && existsSync(path) ? path : null;
  };
  return {
    pickAttachedVideo,
    pickEndingVideo: (payload: Pick<RenderPayload, 'endingVideo'>) => pickAttachedVideo(payload.endingVideo),
  };
}
