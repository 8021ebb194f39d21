import type { BakeAnswer, BakeInput } from '#shared/scratch/bake.ts';

export interface BakeOptions {
  signal?: AbortSignal;
  /** Hears whole percents, which only grow. */
  send?(percent: number): void;
  /** The file name, without its ending, of a reel that replaces a project's source. Such a bake picks no music. */
  stem?: string;
}

/** Never fails. */
export type BakeScratchFlow = (payload: BakeInput, options?: BakeOptions) => Promise<BakeAnswer>;
