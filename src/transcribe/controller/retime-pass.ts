import type { RetimeAheadAnswer, RetimeWindow, RetimeWord } from '../types.ts';
import type { WhisperRun } from '../whisper/whisper-runner.ts';
import type { RetimeSteps } from '../words/word-timing.ts';
import type { ControllerContext, WhisperCommand } from './context.ts';

/** Words that can't wait until the whole source was heard again, and the stretches around them. */
export interface AheadRequest {
  words: readonly RetimeWord[];
  windows: readonly RetimeWindow[];
}

/** A second hearing of a whole source, as those see it who want something of it while it runs. */
export interface RetimePass {
  readonly videoPath: string;
  /** Where in the source the sound begins that is heard. */
  readonly offset: number;
  /** In the order in which they came, with times of that sound. */
  readonly waiting: (AheadRequest & { answer(answer: RetimeAheadAnswer): void })[];
  /** The long whisper run while it is under way. */
  longRun: LongRun | null;
}

export interface LongRun {
  /** Stops this run only: the pass then starts it again. */
  hand: AbortController;
  /** In percent. */
  progress: number;
  startedAt: number;
}

export type RetimeCommand = WhisperCommand & Pick<WhisperRun, 'dtw' | 'waitExit'>;

/** Aligns words with the sound, and answers a stop only when the program and its memory are gone. */
export function retimeWhisper(
  { whisperCommand }: Pick<ControllerContext, 'whisperCommand'>,
  language: string,
  signal: AbortSignal,
): RetimeCommand {
  return { ...whisperCommand(language, signal), dtw: true, waitExit: true };
}

export function retimeSteps(
  { wordJob }: Pick<ControllerContext, 'wordJob'>,
  sound: Parameters<ControllerContext['wordJob']>[2],
): RetimeSteps {
  return {
    findRepairWindows: (words, timed) => wordJob('findRepairWindows', { words, timed }, sound),
    retimeWords: (words, timed, patches) => wordJob('retimeWords', { words, timed, patches }, sound),
  };
}

/** Below this share of words that were found again, the sound is not that of the transcript. */
const MIN_MATCHED_SHARE = 0.6;

export const isSameSpeech = ({ matched, total }: { matched: number; total: number }): boolean =>
  matched >= total * MIN_MATCHED_SHARE;

/** The words that can be retimed at all. */
export const cleanRetimeWords = (words: readonly RetimeWord[]): RetimeWord[] =>
  words.filter(({ index, start }) => Number.isInteger(index) && Number.isFinite(start));
