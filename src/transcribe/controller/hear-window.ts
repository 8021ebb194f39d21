import { join } from 'node:path';
import type { TranscriptWord } from '#shared/project/project-types.ts';
import { shiftWords } from '../transcribe-section.ts';
import { cutWav, runWhisper, type WhisperRun } from '../whisper/whisper-runner.ts';
import type { ControllerContext, WhisperCommand } from './context.ts';

export interface HearRequest {
  /** The command and options with which the caller transcribes the whole sound. */
  whisper: WhisperCommand & Partial<WhisperRun>;
  /** A video or sound file. */
  input: string;
  tempDir: string;
  start: number;
  end: number;
  /** Name for the files in the work folder. */
  name: string;
  onProgress?: (percent: number) => void;
}

/**
 * Transcribes one part of a sound separately. Returns null when whisper fails. Throws when the sound can't be cut or
 * the result can't be read.
 */
export async function hearWindow(
  context: Pick<ControllerContext, 'ffmpegPath' | 'wordJob'>,
  { whisper, input, tempDir, start, end, name, onProgress }: HearRequest,
): Promise<TranscriptWord[] | null> {
  const { signal } = whisper;
  const seconds = end - start;
  const wavPath = join(tempDir, `${name}.wav`);
  await cutWav(context.ffmpegPath, input, wavPath, start, seconds, signal);
  if (signal.aborted) return null;
  const heard = await runWhisper({ ...whisper, wavPath, outBase: join(tempDir, name), onProgress });
  if (!heard.ok) return null;
  const { transcript, measured } = await context.wordJob(
    'readHearing',
    { path: heard.jsonPath },
    { seconds, signal },
  );
  return measured ? shiftWords(transcript.words, start) : null;
}
