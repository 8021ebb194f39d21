/**
 * The ids of flows and their files that the page may send. They become folder and file names, so any other text is
 * refused.
 */

export const FLOW_RE = /^[A-Za-z0-9_-]{1,64}$/;
/** Matches a file directly in a flow's folder: no separators, and no leading dot, which marks unfinished files. */
const FILE_RE = /^[A-Za-z0-9_-][A-Za-z0-9_.-]{0,119}$/;
const MOVIE_RE = /\.(mp4|mov|m4v)$/i;
const VOICE_RE = /^v-[0-9a-f]{10}$/;

/** The folder for files that were made while input was being read. It lies beside the flows' folders. */
export const HELD_FOLDER = 'held';

const matching =
  (pattern: RegExp) =>
  (value: unknown): value is string =>
    typeof value === 'string' && pattern.test(value);

export const isFlowFile = matching(FILE_RE);
export const isMovie = matching(MOVIE_RE);
export const isVoiceId = matching(VOICE_RE);

/** A flow's id from the page, or null. Some disks ignore case, so `HELD_FOLDER` is refused in any spelling. */
export const scratchFlowOf = (value: unknown): string | null =>
  matching(FLOW_RE)(value) && value.toLowerCase() !== HELD_FOLDER ? value : null;
