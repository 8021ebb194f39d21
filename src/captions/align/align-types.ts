import type { SourceSeconds } from '#shared/clocks.ts';
import type { SourceSpan } from '#shared/project/project-types.ts';

/** The model's classes by character. "[PAD]" is the blank, "|" stands between words. */
export type Vocabulary = Readonly<Record<string, number>>;

/** Which caption a word belongs to, and its place there. */
interface Lineage {
  captionId: string | null;
  wordIndex: number | null;
}

export interface JobWord extends Lineage {
  text: string;
  /** Where the word was thought to begin. */
  start: SourceSeconds;
}

export interface AlignJob {
  ffmpegPath: string;
  mediaPath: string;
  /** In rising order, a minute long at most. */
  ranges: SourceSpan[];
  words: JobWord[];
  modelPath: string;
  vocab: Vocabulary;
}

/** Times and confidence are null together, for a word without a character that the model knows. */
export interface PrecisionWord extends Lineage {
  text: string;
  sourceStart: SourceSeconds;
  start: SourceSeconds | null;
  end: SourceSeconds | null;
  confidence: number | null;
  unknownChars: string;
  /** "aligned/all" */
  alignedChars: string;
  rangeIndex: number;
}

export interface AlignResult {
  words: PrecisionWord[];
  peakRssMb: number | null;
}
