import type { ProcessResult, RunOptions } from '#kit/process/run-process.ts';
import type { BakeAnswer, BakeInput } from '#shared/scratch/bake.ts';

export interface BakeOptions {
  signal?: AbortSignal;
  /** Hears whole percents, which only grow. */
  send?(percent: number): void;
  /** The file name, without its ending, of a reel that replaces a project's source. Such a bake picks no music. */
  stem?: string;
  /** With a `stem`: the first reel's track. Its beats keep the cuts of the other scenes where they were. */
  bgmId?: string | null;
}

/** Never fails. */
export type BakeScratchFlow = (payload: BakeInput, options?: BakeOptions) => Promise<BakeAnswer>;

/** What the steps of one bake work with. */
export interface BakeJob {
  /** The flow's folder. */
  dir: string;
  /** Goes when the bake has ended. */
  workDir: string;
  fontsDir: string;
  /** The church edition: no cuts, no sorted photos, no own videos, and voices as they are. */
  plain: boolean;
  signal: AbortSignal;
  ffmpegPath: string;
  /** Ends with the bake's signal. */
  run(program: 'ffmpeg' | 'ffprobe', args: string[], options: RunOptions): Promise<ProcessResult>;
  /** Counts and codes only. */
  log(kind: string, message: string): void;
}
