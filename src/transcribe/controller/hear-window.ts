import { join } from 'node:path';
import type { TranscriptWord } from '#shared/project/project-types.ts';
import { shiftWords } from '../transcribe-section.ts';
import { cutWav, runWhisper, type WhisperRun } from '../whisper/whisper-runner.ts';
import type { ControllerContext, WhisperCommand } from './context.ts';

export interface HearRequest {
  /** How the caller hears its whole sound. */
  whisper: WhisperCommand & Partial<WhisperRun>;
  /** A video or sound file. */
  input: string;
  tempDir: string;
  start: number;
  end: number;
  /** Of the files in the work folder. */
  name: string;
  onProgress?: (percent: number) => void;
}

/** Hears one stretch of a sound by itself. Null when nothing came of it; a failed cut or reading is thrown. */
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
