import type { Clip } from '#shared/project/project-types.ts';

const MOST_FOLLOWED_LINES = 400;
/** Milliseconds after the last edit until expensive calculations for a long clip run. */
export const REST_MS = 250;

/** Whether calculations on all lines of a clip are too slow to run during edits. */
export const isLongClip = (clip: Clip | null): boolean =>
  (clip?.segments ?? []).reduce((sum, { captions }) => sum + captions.length, 0) > MOST_FOLLOWED_LINES;
