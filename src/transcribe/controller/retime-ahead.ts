/*
 * Measures word times for a few windows of a source, either in a whisper run of its own or through
 * a pass that is already running on the same source. The request is cleaned first, and then the
 * lock decides: when it is free, the work takes it; when a pass for this source is running, the
 * request joins its queue; otherwise the answer is busy. Callers count times from the start of the
 * source, a pass from its offset.
 */
import { isSourceFileOrGone } from '#media/source-path.ts';
import { failed } from '#shared/answer.ts';
import { RETIME_AHEAD_MAX_WINDOWS } from '#shared/project/captions/retime-plan.ts';
import { shiftWords } from '../transcribe-section.ts';
import type { RetimeAheadAnswer, RetimeWindow, RetimeWord } from '../types.ts';
import type { ControllerContext } from './context.ts';
import { hearAhead } from './hear-ahead.ts';
import {
  type AheadRequest,
  cleanRetimeWords,
  type LongRun,
  type RetimePass,
  retimeWhisper,
} from './retime-pass.ts';
import { normalizeLanguage } from './start-rules.ts';

/** A long run that will end within this time isn't stopped, because it would have to start again. */
const AHEAD_WAIT_MS = 60_000;

interface RetimeAheadRequest {
  videoPath: string;
  words: readonly RetimeWord[];
  windows: readonly RetimeWindow[];
  language?: string;
}

/** Whether a long run should be stopped for an urgent request. */
export function shouldYieldForAhead({ progress, startedAt }: Omit<LongRun, 'hand'>, now: number): boolean {
  // Without progress there is nothing to estimate from, and the division below would have zero as
  // its divisor.
  if (progress <= 0) return true;
  // Estimates the remaining time from the pace so far. After 30 s at 20 percent, 30 × 80 / 20
  // gives 120 s, so the run is stopped; at 50 percent only 30 s remain and it continues.
  return (Math.max(0, now - startedAt) * (100 - progress)) / progress > AHEAD_WAIT_MS;
}

/**
 * NaN fails these comparisons too, so the windows that remain have finite, ordered bounds.
 */
const cleanAheadWindows = (windows: readonly RetimeWindow[]) =>
  windows
    .filter(({ start, end }) => start >= 0 && end > start && end < Number.POSITIVE_INFINITY)
    .toSorted((one, other) => one.start - other.start);

/** Measures the words around some clips first, so that their render needn't wait for the whole source. */
export function createRetimeAhead(
  context: ControllerContext,
  runningPass: () => RetimePass | null,
): (request: RetimeAheadRequest) => Promise<RetimeAheadAnswer> {
  const { lock, model } = context;

  const join = async (pass: RetimePass, { words, windows }: AheadRequest): Promise<RetimeAheadAnswer> => {
    const { waiting, offset, longRun } = pass;
    // With an offset of 100, a window from 95 to 110 becomes 0 to 10, while one from 80 to 90 ends
    // before the pass's sound begins and is dropped.
    const moved = windows
      .map(({ start, end }) => ({ start: Math.max(0, start - offset), end: end - offset }))
      .filter(({ start, end }) => end > start);
    if (moved.length === 0) return failed('no-words');
    // The promise runs its callback at once, so the request is already queued when the long run is
    // stopped below. The hearing loop serves the queue before it starts that run again.
    const served = new Promise<RetimeAheadAnswer>((answer) => {
      waiting.push({ words: shiftWords(words, -offset), windows: moved, answer });
    });
    if (longRun && shouldYieldForAhead(longRun, Date.now())) longRun.hand.abort();
    const answer = await served;
    return answer.ok ? { ...answer, words: shiftWords(answer.words, offset) } : answer;
  };

  const hearAlone = async (
    videoPath: string,
    request: AheadRequest,
    language: string,
    signal: AbortSignal,
  ): Promise<RetimeAheadAnswer> => {
    // The ready check below uses the state last read from the disk, so it has to be read again
    // first.
    await model.refresh();
    if (signal.aborted) return failed('cancelled');
    if (!model.ready()) return failed('model-not-ready');
    return context.inWorkFolder(async (tempDir) => {
      if (signal.aborted) return failed('cancelled');
      let names = 0;
      const nextName = () => `ahead-${++names}`;
      const whisper = retimeWhisper(context, language, signal);
      try {
        return await hearAhead(context, request, { whisper, input: videoPath, tempDir, videoPath, nextName });
      } finally {
        context.setJob(null);
      }
    });
  };

  return async ({ videoPath, words, windows, language }) => {
    if (!(await isSourceFileOrGone(videoPath))) return failed('no-source');
    const request = { words: cleanRetimeWords(words), windows: cleanAheadWindows(windows) };
    if (request.words.length === 0 || request.windows.length === 0) return failed('no-words');
    if (request.windows.length > RETIME_AHEAD_MAX_WINDOWS) return failed('too-many');

    await lock.yieldDict();
    // Nothing may be awaited between this check and the hold below, because hold throws when the
    // lock is already taken.
    if (lock.holder()) {
      const pass = runningPass();
      return pass?.videoPath === videoPath ? join(pass, request) : failed('busy');
    }
    const spoken = normalizeLanguage(language) ?? context.defaultLanguage;
    return lock.hold({ kind: 'retime' }, (signal) => hearAlone(videoPath, request, spoken, signal));
  };
}
