import { stat } from 'node:fs/promises';
import { rm } from '#kit/patient-files.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import type { TranscribeJob, TranscribeLanguage } from '../types.ts';
import type { WhisperRun } from '../whisper/whisper-runner.ts';
import type { RunWordJob } from '../words/word-jobs.ts';
import type { TranscribeLock } from './lock.ts';
import type { ModelControl } from './model-control.ts';

/** Shared functions for all parts of the transcription controller. */
export interface ControllerContext {
  readonly lock: TranscribeLock;
  readonly model: ModelControl;
  readonly ffmpegPath: string;
  readonly defaultLanguage: TranscribeLanguage;
  /** Shows the running job in every window. Null means that it has ended. */
  setJob(job: TranscribeJob | null): void;
  /** Returns the local whisper-cli with its model. Each run adds its own options. */
  whisperCommand(language: string, signal: AbortSignal): WhisperCommand;
  /** Gives a run its own work folder and always removes it when the run ends. */
  inWorkFolder<Result>(work: (dir: string) => Promise<Result>): Promise<Result>;
  wordJob: RunWordJob;
}

export type WhisperCommand = Required<
  Pick<WhisperRun, 'binPath' | 'modelPath' | 'language' | 'threads' | 'signal'>
>;

export function createWorkFolders(tempDirFactory: () => Promise<string>): ControllerContext['inWorkFolder'] {
  return async (work) => {
    const dir = await tempDirFactory();
    try {
      return await work(dir);
    } finally {
      // A program that was just stopped may keep a file open for a moment.
      await rm(dir, { recursive: true, force: true, maxRetries: 3, retryDelay: 200 }).catch(() => {});
    }
  };
}

/** More threads make whisper no faster and would slow down the rest of the machine. */
export function pickThreads(processors: number | undefined): number {
  return clamp(processors || 2, 2, 8);
}

const WAV_HEAD_BYTES = 44;
const WAV_BYTES_PER_SECOND = 32_000;

/** Returns the length of a sound file in whisper's format, without starting ffprobe. */
export async function wavSeconds(path: string): Promise<number | undefined> {
  const info = await stat(path).catch(() => null);
  return info ? roundTo(Math.max(0, info.size - WAV_HEAD_BYTES) / WAV_BYTES_PER_SECOND, 1) : undefined;
}
