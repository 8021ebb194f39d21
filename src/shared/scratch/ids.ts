/** The names by which the page speaks of a flow. They become folder and file names, so nothing else may pass for one. */

export const FLOW_RE = /^[A-Za-z0-9_-]{1,64}$/;
/** A file directly in a flow's folder: no separator, and never the leading dot of a half-written one. */
const FILE_RE = /^[A-Za-z0-9_-][A-Za-z0-9_.-]{0,119}$/;
const MOVIE_RE = /\.(mp4|mov|m4v)$/i;
const VOICE_RE = /^v-[0-9a-f]{10}$/;

/** Lies beside the flows' folders, and keeps what was made while input was read. */
export const HELD_FOLDER = 'held';

const matching =
  (pattern: RegExp) =>
  (value: unknown): value is string =>
    typeof value === 'string' && pattern.test(value);

export const isFlowFile = matching(FILE_RE);
export const isMovie = matching(MOVIE_RE);
export const isVoiceId = matching(VOICE_RE);

/** Some disks don't tell capitals apart, so no spelling of the held folder names a flow. */
export const scratchFlowOf = (value: unknown): string | null =>
  matching(FLOW_RE)(value) && value.toLowerCase() !== HELD_FOLDER ? value : null;
