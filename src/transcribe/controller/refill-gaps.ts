/*
 * Fills holes in a finished transcript by hearing parts of the sound again. The planner picks
 * windows from the existing words and the voiced seconds that a word job measures, then whisper
 * runs on one window after another, and a last word job merges the finds. The caller's signal is
 * checked between these steps, and the counts are written into the caller's timings object.
 */
import type { Transcript } from '#shared/project/project-types.ts';
import type { TranscribeTimings } from '../types.ts';
import { type HeardWindow, planRefill } from '../whisper/whisper-refill.ts';
import type { ControllerContext } from './context.ts';
import { type HearRequest, hearWindow } from './hear-window.ts';

interface RefillRequest extends Pick<HearRequest, 'whisper' | 'tempDir'> {
  transcript: Transcript;
  wavPath: string;
  audioSeconds: number | undefined;
  /** Receives how long the work took and what it found. */
  timings: TranscribeTimings;
  onWindow(at: number, total: number): void;
}

/**
 * Transcribes the parts that whisper skipped. A part that fails stays empty. Returns null when the job was cancelled.
 */
export async function refillGaps(
  context: Pick<ControllerContext, 'ffmpegPath' | 'wordJob'>,
  { transcript, whisper, wavPath, tempDir, audioSeconds, timings, onWindow }: RefillRequest,
): Promise<Transcript | null> {
  const { signal } = whisper;
  const startedAt = Date.now();
  const sound = { seconds: audioSeconds, signal };
  const windows = await planRefill(transcript.words, audioSeconds, (pieces) =>
    context.wordJob('voicedSeconds', { wavPath, pieces }, sound),
  );
  if (signal.aborted) return null;
  if (windows.length === 0) return transcript;

  const heard: HeardWindow[] = [];
  for (const [place, window] of windows.entries()) {
    onWindow(place + 1, windows.length);
    // The number in the name keeps the files of each window apart in the shared work folder, such
    // as refill-1.wav and refill-2.wav.
    const request = { whisper, input: wavPath, tempDir, ...window, name: `refill-${place + 1}` };
    // A cut that fails or a result that can't be read counts as a failed window, so the others are
    // still heard. A cancelled run can end here as well, which is why the signal is checked before
    // the words are used.
    const words = await hearWindow(context, request).catch(() => null);
    if (signal.aborted) return null;
    if (words) heard.push({ ...window, words });
  }
  const merged = await context.wordJob('mergeRefill', { transcript, heard }, sound);
  timings.refillWindows = windows.length;
  timings.refillWords = merged.added;
  timings.refillMs = Date.now() - startedAt;
  if (merged.dropped > 0) timings.refillDropped = merged.dropped;
  return merged.transcript;
}
