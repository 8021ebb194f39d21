import type { ProcessResult, RunOptions } from '#kit/process/run-process.ts';
import type { BakeAnswer, BakeInput } from '#shared/scratch/bake.ts';

export interface BakeOptions {
  signal?: AbortSignal;
  /** Receives whole percents that never decrease. */
  send?(percent: number): void;
  /** File name without extension for a reel that replaces a project's source. Such a bake chooses no new music. */
  stem?: string;
  /**
   * The track of the first reel, given together with `stem`. With its beats, the cuts of unchanged scenes stay where
   * they were.
   */
  bgmId?: string | null;
}

/** Never fails. */
export type BakeScratchFlow = (payload: BakeInput, options?: BakeOptions) => Promise<BakeAnswer>;

/** Data and functions shared by the steps of one bake. */
export interface BakeJob {
  /** Folder of the flow. */
  dir: string;
  /** Removed when the bake has ended. */
  workDir: string;
  fontsDir: string;
  /** True in the church edition, which has no cuts, sorted photos or own videos, and leaves voices unchanged. */
  plain: boolean;
  signal: AbortSignal;
  ffmpegPath: string;
  /** The program is stopped when the bake is, or when it hangs. */
  run(program: 'ffmpeg' | 'ffprobe', args: string[], options?: RunOptions): Promise<ProcessResult>;
  /** The message may contain only counts and codes. */
  log(kind: string, message: string): void;
}
