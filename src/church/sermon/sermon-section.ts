import { cleanSection } from '#projects/sources/source-section.ts';
import type { SermonRange } from './sermon-range.ts';

export const CHURCH_MAX_TRANSCRIBE_SECONDS = 7200;

/** In whole seconds; null for the whole source. A range from captions only ends with the video, so it is capped. */
export function sermonSection({ startSeconds, endSeconds, source }: SermonRange, durationSeconds: number) {
  const from = Math.floor(startSeconds);
  const capped = Math.min(Math.ceil(durationSeconds), from + CHURCH_MAX_TRANSCRIBE_SECONDS);
  return cleanSection({ from, to: source === 'chapter' ? Math.ceil(endSeconds) : capped }, durationSeconds);
}
