import type { SourceSeconds } from '#shared/clocks.ts';
import type { SourceSpan } from '#shared/project/project-types.ts';

/** The model's output class for each character. "[PAD]" is the blank, "|" separates words. */
export type Vocabulary = Readonly<Record<string, number>>;

/** The caption that a word belongs to, and the word's position in it. */
interface Lineage {
  captionId: string | null;
  wordIndex: number | null;
}

export interface JobWord extends Lineage {
  text: string;
  /** The estimated start of the word. */
  start: SourceSeconds;
}

export interface AlignJob {
  ffmpegPath: string;
  mediaPath: string;
  /** The ranges to listen to, sorted, each a minute long at most. */
  ranges: SourceSpan[];
  words: JobWord[];
  modelPath: string;
  vocab: Vocabulary;
}

/** The aligned time of a word. Time and confidence are null when the model knows none of the word's characters. */
export interface PrecisionWord extends Lineage {
  text: string;
  sourceStart: SourceSeconds;
  start: SourceSeconds | null;
  end: SourceSeconds | null;
  confidence: number | null;
  unknownChars: string;
  /** The number of aligned characters and of all characters, as "aligned/all". */
  alignedChars: string;
  rangeIndex: number;
}

export interface AlignResult {
  words: PrecisionWord[];
  peakRssMb: number | null;
}
