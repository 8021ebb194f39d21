import { failed } from '#shared/answer.ts';
import { clamp } from '#shared/numbers.ts';
import { cancelledError } from '../cancelled-error.ts';
import type { RetimeAheadAnswer, RetimedWord, RetimeFailure, RetimeWindow, RetimeWord } from '../types.ts';
import {
  isHeardIn,
  pairWords,
  repeatLoopMask,
  retimeWithRepair,
  type TimedWord,
} from '../words/word-timing.ts';
import type { ControllerContext } from './context.ts';
import { hearWindow } from './hear-window.ts';
import {
  type AheadRequest,
  isSameSpeech,
  type RetimeCommand,
  type RetimePass,
  retimeSteps,
} from './retime-pass.ts';

/** With fewer words than this outside of repetition loops, the match with the sound can't be judged. */
const AHEAD_MIN_REAL_WORDS = 10;

export interface AheadPlace {
  whisper: RetimeCommand;
  /** Path of the video or of its extracted sound. */
  input: string;
  tempDir: string;
  /** Path of the source as the user knows it. */
  videoPath: string;
  /** Returns a file name for the next section. */
  nextName(): string;
}

type HearingContext = Pick<ControllerContext, 'ffmpegPath' | 'setJob' | 'wordJob'>;

/**
 * Whisper sometimes repeats a phrase endlessly. Those words can't be found in another run, so they are left out when
 * the match is judged.
 */
function judgeWithoutLoops(words: readonly RetimeWord[], timed: readonly TimedWord[]) {
  const loops = repeatLoopMask(words);
  const real = pairWords(words, timed).filter((_, place) => !loops[place]);
  const matched = real.filter((partner) => partner >= 0).length;
  return {
    isSame: real.length >= AHEAD_MIN_REAL_WORDS && isSameSpeech({ matched, total: real.length }),
    loopWords: words.length - real.length,
  };
}

/** Transcribes each window of a request separately and returns the new times of its words. */
export async function hearAhead(
  context: HearingContext,
  { words, windows }: AheadRequest,
  { whisper, input, tempDir, videoPath, nextName }: AheadPlace,
): Promise<RetimeAheadAnswer> {
  const { signal } = whisper;
  const lengthOf = ({ start, end }: RetimeWindow) => end - start;
  const total = windows.reduce((sum, window) => sum + lengthOf(window), 0);
  const show = (seconds: number) => {
    const progress = clamp(Math.round((seconds / total) * 100), 0, 100);
    context.setJob({ phase: 'aligning', stage: 'ahead', progress, videoPath });
  };
  const hear = (span: RetimeWindow, onProgress?: (percent: number) => void) =>
    hearWindow(context, { whisper, input, tempDir, ...span, name: nextName(), onProgress });

  const retimeWindow = async (
    window: RetimeWindow,
    inside: readonly RetimeWord[],
    onProgress: (percent: number) => void,
  ): Promise<RetimedWord[] | RetimeFailure> => {
    const heard = await hear(window, onProgress);
    if (signal.aborted) return failed('cancelled');
    if (!heard) return failed('transcribe-failed');
    const timed = heard.filter((word) => isHeardIn(word, window));
    const rerun = async (span: RetimeWindow) => {
      if (signal.aborted) throw cancelledError();
      // Words at the edge of the window are skipped, because the page uses no times from there.
      if (span.start < window.start || span.end > window.end) return null;
      const again = await hear(span).catch(() => null);
      if (signal.aborted) throw cancelledError();
      return again;
    };
    const steps = retimeSteps(context, { seconds: lengthOf(window), signal });
    const result = await retimeWithRepair({ words: inside, timed, rerun }, steps);
    if (isSameSpeech(result)) return result.words;
    const { isSame, loopWords } = judgeWithoutLoops(inside, timed);
    const { matched, total: all } = result;
    return isSame ? result.words : { ...failed('mismatch'), matched, total: all, loopWords };
  };

  show(0);
  const retimed: RetimedWord[] = [];
  let done = 0;
  try {
    for (const window of windows) {
      const inside = words.filter(({ start }) => start >= window.start && start < window.end);
      if (inside.length > 0) {
        const onProgress = (percent: number) => show(done + (lengthOf(window) * percent) / 100);
        const answer = await retimeWindow(window, inside, onProgress);
        if ('reason' in answer) return answer;
        for (const word of answer) retimed.push(word);
      }
      done += lengthOf(window);
      show(done);
    }
  } catch {
    return failed(signal.aborted ? 'cancelled' : 'audio-failed');
  }
  return { ok: true, words: retimed, windows: windows.length };
}

/** Answers all requests that wait for the running pass. Returns whether there were any. */
export async function serveAhead(
  context: HearingContext,
  { waiting }: RetimePass,
  place: AheadPlace,
): Promise<boolean> {
  let served = false;
  for (let request = waiting.shift(); request; request = waiting.shift()) {
    if (place.whisper.signal.aborted) {
      request.answer(failed('cancelled'));
      continue;
    }
    request.answer(await hearAhead(context, request, place));
    served = true;
  }
  return served;
}
