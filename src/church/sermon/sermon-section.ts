import { cleanSection } from '#projects/sources/source-section.ts';
import type { TranscribeSection } from '#transcribe/types.ts';
import type { SermonRange } from './sermon-range.ts';

const CHURCH_MAX_TRANSCRIBE_SECONDS = 7200;
/** Tolerance in seconds, because a recording of two hours is often slightly longer. */
const CHURCH_GRACE_SECONDS = 1;

/**
 * Returns whole seconds, or null for the whole source. A range found in captions ends with the video, so its length is
 * limited.
 */
export function sermonSection({ startSeconds, endSeconds, source }: SermonRange, durationSeconds: number) {
  const from = Math.floor(startSeconds);
  const capped = Math.min(Math.ceil(durationSeconds), from + CHURCH_MAX_TRANSCRIBE_SECONDS);
  return cleanSection({ from, to: source === 'chapter' ? Math.ceil(endSeconds) : capped }, durationSeconds);
}

export const sermonEndUncertain = ({ source }: SermonRange) => source !== 'chapter';

export const overAnalysisCap = (section: TranscribeSection | null, durationSeconds: number) =>
  (section ? section.to - section.from : durationSeconds) >
  CHURCH_MAX_TRANSCRIBE_SECONDS + CHURCH_GRACE_SECONDS;
