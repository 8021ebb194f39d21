import type { RetimeAheadAnswer, RetimeWindow, RetimeWord } from '../types.ts';
import type { WhisperRun } from '../whisper/whisper-runner.ts';
import type { RetimeSteps } from '../words/word-timing.ts';
import type { ControllerContext, WhisperCommand } from './context.ts';

/** Words that are needed before the whole source is measured, and the windows around them. */
export interface AheadRequest {
  words: readonly RetimeWord[];
  windows: readonly RetimeWindow[];
}

/** The second transcription of a whole source, as other requests see it while it runs. */
export interface RetimePass {
  readonly videoPath: string;
  /** Position in the source at which the transcribed sound begins. */
  readonly offset: number;
  /** Requests in the order of arrival. Their times count from the start of the transcribed sound. */
  readonly waiting: (AheadRequest & { answer(answer: RetimeAheadAnswer): void })[];
  /** The long whisper run, while it is running. */
  longRun: LongRun | null;
}

export interface LongRun {
  /** Stops only this run. The pass starts it again later. */
  hand: AbortController;
  /** Percent. */
  progress: number;
  startedAt: number;
}

export type RetimeCommand = WhisperCommand & Pick<WhisperRun, 'dtw' | 'waitExit'>;

/** Aligns words with the sound. When stopped, it returns only after the program has ended and its memory is free. */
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

/** When a smaller share of the words is found again, the sound doesn't belong to the transcript. */
const MIN_MATCHED_SHARE = 0.6;

export const isSameSpeech = ({ matched, total }: { matched: number; total: number }): boolean =>
  matched >= total * MIN_MATCHED_SHARE;

/** Returns the words that have an index and a start time. */
export const cleanRetimeWords = (words: readonly RetimeWord[]): RetimeWord[] =>
  words.filter(({ index, start }) => Number.isInteger(index) && Number.isFinite(start));
