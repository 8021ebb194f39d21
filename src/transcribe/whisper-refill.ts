import { roundSeconds, type Transcript } from '../shared/project-types.ts';

/** Words that were aligned with the sound come this much late. */
export const WHISPER_SHIFT_MS = 100;
/** No text is carried from one stretch to the next: whisper then repeats and invents less. */
export const WHISPER_MAX_CONTEXT = 0;
/** Marks word times that need no second measuring. */
export const WHISPER_TIMING_VERSION = 2;

/** Moves all times towards the start; nothing gets before 0 or ends before it starts. */
export function shiftEarlier(transcript: Transcript, milliseconds = WHISPER_SHIFT_MS): Transcript {
  const seconds = milliseconds / 1000;
  const shifted = <Span extends { start: number; end: number }>(span: Span): Span => {
    const start = roundSeconds(Math.max(0, span.start - seconds));
    return { ...span, start, end: roundSeconds(Math.max(start, span.end - seconds)) };
  };
  return {
    ...transcript,
    words: transcript.words.map(shifted),
    sentences: transcript.sentences.map(shifted),
  };
}
