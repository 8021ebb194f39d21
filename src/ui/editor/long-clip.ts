import type { Clip } from '#shared/project/project-types.ts';

const MOST_FOLLOWED_LINES = 400;
/** So long after the last edit, a long clip counts as resting. */
export const REST_MS = 250;

/** Whether what is worked out from all lines of a clip takes frames, and so has to wait until the edits rest. */
export const isLongClip = (clip: Clip | null): boolean =>
  (clip?.segments ?? []).reduce((sum, { captions }) => sum + captions.length, 0) > MOST_FOLLOWED_LINES;
