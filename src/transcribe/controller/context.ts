import { rm, stat } from 'node:fs/promises';
import { clamp, roundTo } from '#shared/numbers.ts';
import type { TranscribeJob, TranscribeLanguage } from '../types.ts';
import type { WhisperRun } from '../whisper/whisper-runner.ts';
import type { RunWordJob } from '../words/word-jobs.ts';
import type { TranscribeLock } from './lock.ts';
import type { ModelControl } from './model-control.ts';

/** What every part of the controller works with. */
export interface ControllerContext {
  readonly lock: TranscribeLock;
  readonly model: ModelControl;
  readonly ffmpegPath: string;
  readonly defaultLanguage: TranscribeLanguage;
  /** Shows the running job to every window; null when it has ended. */
  setJob(job: TranscribeJob | null): void;
  /** The whisper-cli of this machine with its model; each run adds what it wants heard. */
  whisperCommand(language: string, signal: AbortSignal): WhisperCommand;
  /** Gives a run a folder of its own and removes it when the run ends, however it ends. */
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
      // A program that was just stopped may still hold a file for a moment.
      await rm(dir, { recursive: true, force: true, maxRetries: 3, retryDelay: 200 }).catch(() => {});
    }
  };
}

/** More threads gain nothing, and the machine stays usable. */
export function pickThreads(processors: number | undefined): number {
  return clamp(processors || 2, 2, 8);
}

const WAV_HEAD_BYTES = 44;
const WAV_BYTES_PER_SECOND = 32_000;

/** The length of a sound file as whisper gets it, without another look by ffprobe. */
export async function wavSeconds(path: string): Promise<number | undefined> {
  const info = await stat(path).catch(() => null);
  return info ? roundTo(Math.max(0, info.size - WAV_HEAD_BYTES) / WAV_BYTES_PER_SECOND, 1) : undefined;
}
