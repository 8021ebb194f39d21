// Runs the aligner: a few time ranges in one worker, or sentences in separate windows, so that renders can run in
// between.
import { type BackgroundSlot, type HeavyLock, PREEMPTED } from '#kit/heavy-lock.ts';
import { failed } from '#shared/answer.ts';
import { roundTo } from '#shared/numbers.ts';
import { joinWordRanges } from '#shared/project/captions/word-retime.ts';
import { type CacheSubject, type createAlignCache, mediaFingerprint } from './align-cache.ts';
import type { AlignResult, PrecisionWord } from './align-types.ts';
import { isTooLong, jobWords, longestRangeSeconds, mergeRanges, sentenceWindows } from './align-windows.ts';
import type { AlignAnswer, AlignState, WindowReport } from './requests.ts';

/**
 * Both limits apply to requests with sentences. Words past the first 100,000 are left out, and
 * longer texts are cut.
 */
const MAX_WORDS = 100_000;
const MAX_WORD_TEXT = 200;

export interface AlignRequest {
  mediaPath: string;
  /** The length of the media file in seconds, or NaN when unknown. */
  mediaDuration: number;
  ranges: readonly unknown[];
  words: readonly unknown[];
  /**
   * When present, even if empty, the sentences decide what is aligned, and `ranges` is ignored.
   */
  sentences?: readonly unknown[];
  background?: boolean;
}

interface RunServices {
  cache: ReturnType<typeof createAlignCache>;
  lock: Pick<HeavyLock, 'withHeavyLock' | 'runInBackground'>;
  isModelReady(): Promise<boolean>;
  /** Aligns in a worker process. `signal` ends the worker, and the call throws. */
  runWorker(subject: CacheSubject, signal?: AbortSignal): Promise<AlignResult>;
  tell(change: Partial<Pick<AlignState, 'aligning' | 'alignProgress' | 'lastError'>>): void;
}

/**
 * The state of one request with sentences, shared between the loop that aligns its windows and
 * `cancelAlign`.
 */
interface Run {
  cancelled: boolean;
  /** Ends the worker that is aligning the current window. */
  stop?(): void;
}

type Outcome = Pick<
  WindowReport,
  'ok' | 'fromCache' | 'elapsedMs' | 'peakRssMb' | 'preempted' | 'reason' | 'detail'
> & { words: PrecisionWord[] };

/**
 * The base for outcomes without fresh words: failures, cache hits and background work that ended
 * without an answer.
 */
const NOTHING = { ok: false, fromCache: false, elapsedMs: 0, peakRssMb: null, words: [] };

export function createAlignRuns({ cache, lock, isModelReady, runWorker, tell }: RunServices) {
  // Holds requests with sentences. Those with ranges aren't entered, so `cancelAlign` doesn't
  // reach them.
  const runs = new Set<Run>();

  // Turns errors into an outcome instead of throwing, so one failed window doesn't end the run. An
  // error while writing the cache counts as a failure as well.
  async function attempt(subject: CacheSubject, signal?: AbortSignal): Promise<Outcome> {
    const startedAt = Date.now();
    try {
      const { words, peakRssMb } = await runWorker(subject, signal);
      await cache.writeCache(subject, words);
      return { ok: true, fromCache: false, elapsedMs: Date.now() - startedAt, peakRssMb, words };
    } catch (error) {
      const detail = error instanceof Error ? error.message : String(error);
      return { ...NOTHING, elapsedMs: Date.now() - startedAt, reason: 'worker-failed', detail };
    }
  }

  async function alignRanges({ mediaPath, mediaDuration, ...asked }: AlignRequest): Promise<AlignAnswer> {
    if (!(await isModelReady())) return failed('model-missing');
    const ranges = mergeRanges(asked.ranges, mediaDuration);
    if (ranges.length === 0) return failed('bad-request');
    const longestSeconds = longestRangeSeconds(ranges);
    if (isTooLong(longestSeconds)) return { ok: false, reason: 'range-too-long', longestSeconds };
    const fingerprint = await mediaFingerprint(mediaPath).catch(() => null);
    if (!fingerprint) return failed('media-missing');
    const subject = { fingerprint, mediaPath, ranges, words: jobWords(asked.words) };
    // The cache is read before the lock is taken, so a known result needn't wait for other heavy
    // work.
    const known = await cache.readCachedWords(subject);
    if (known) return { ok: true, words: known, fromCache: true, ranges, elapsedMs: 0 };
    return lock.withHeavyLock(async () => {
      tell({ aligning: true, lastError: null });
      const { ok, words, elapsedMs, peakRssMb, detail } = await attempt(subject);
      // Runs with sentences may still be going on, and then the state must stay at aligning.
      tell({ aligning: runs.size > 0, lastError: ok ? null : 'align-failed' });
      return ok
        ? { ok, words, fromCache: false, ranges, elapsedMs, peakRssMb }
        : { ok, reason: 'worker-failed', detail, elapsedMs };
    });
  }

  async function alignWindow(run: Run, subject: CacheSubject, background?: boolean): Promise<Outcome> {
    const known = await cache.readCachedWords(subject);
    if (known) return { ...NOTHING, ok: true, fromCache: true, words: known };
    // Gives each attempt its own abort controller, because an aborted signal can't be used again
    // when a preempted window is tried anew.
    const stoppable = (slot?: BackgroundSlot) => {
      const stopper = new AbortController();
      run.stop = () => stopper.abort();
      if (slot) slot.onPreempt = run.stop;
      // The cancellation or preemption may have come before `stop` belonged to this attempt.
      // Without this check the worker would run to its end.
      if (run.cancelled || slot?.preempted) run.stop();
      return attempt(subject, stopper.signal);
    };
    if (!background) return lock.withHeavyLock(stoppable);
    const ended = await lock.runInBackground(run, async (slot) => {
      const outcome = await stoppable(slot);
      // An attempt that succeeded in spite of a preemption keeps its result; just a failed one is
      // reported as preempted.
      return !outcome.ok && slot.preempted ? PREEMPTED : outcome;
    });
    if (!ended) return NOTHING;
    return ended.preempted > 0 ? { ...ended.answer, preempted: ended.preempted } : ended.answer;
  }

  async function alignSentences(run: Run, request: AlignRequest): Promise<AlignAnswer> {
    const { mediaPath, mediaDuration, sentences = [], background } = request;
    const startedAt = Date.now();
    const cancelled = () => ({ ...failed('cancelled'), elapsedMs: Date.now() - startedAt });
    if (!(await isModelReady())) return failed('model-missing');
    // `captionId` gets a fixed text when missing, because the cache refuses words without one, and
    // finished windows could then not be reused.
    const spoken = jobWords(request.words.slice(0, MAX_WORDS)).map((word) => ({
      ...word,
      text: word.text.slice(0, MAX_WORD_TEXT),
      captionId: word.captionId ?? 'transcript',
    }));
    const { windows, skipped } = sentenceWindows(sentences, spoken, mediaDuration);
    // If all sentences were too long, the request is still valid: it ends well without words, and
    // `covered` names those sentences.
    if (windows.length + skipped.length === 0) return failed('bad-request');
    const fingerprint = await mediaFingerprint(mediaPath).catch(() => null);
    if (!fingerprint) return failed('media-missing');
    // A cancellation during the waits above ends the run before it announces any progress.
    if (run.cancelled) return cancelled();

    // Progress is counted in seconds of sound, margins included. Windows of 0 to 10.5 and 10 to 20
    // give 20.5, although they overlap.
    const total = roundTo(
      windows.reduce((sum, { start, end }) => sum + end - start, 0),
      3,
    );
    let done = 0;
    tell({ aligning: true, lastError: null, alignProgress: { done, total } });
    const reports: WindowReport[] = [];
    const words: PrecisionWord[] = [];
    for (const [rangeIndex, window] of windows.entries()) {
      const { start, end } = window;
      const subject = { fingerprint, mediaPath, ranges: [{ start, end }], words: window.words };
      const { words: found, ...outcome } = await alignWindow(run, subject, background);
      // Checked after each window, because a cancelled worker looks like a failed one. Words found
      // so far aren't returned.
      if (run.cancelled) return cancelled();
      reports.push({ ...window, words: window.words.length, ...outcome });
      // Each window is a job with a single range, so the index is replaced by the window's place
      // in the whole run.
      for (const word of found) words.push({ ...word, rangeIndex });
      done = roundTo(done + end - start, 3);
      tell({ alignProgress: { done, total } });
    }

    const elapsedMs = Date.now() - startedAt;
    const good = reports.filter(({ ok }) => ok);
    // The run fails when no window succeeded. If some did, the answer is ok, and the failed
    // windows are missing from `covered`.
    if (windows.length > 0 && good.length === 0) {
      tell({ lastError: 'align-failed' });
      return { ok: false, reason: 'worker-failed', windows: reports, elapsedMs };
    }
    // Sentences that are too long for the model count as done, because trying again wouldn't help.
    const dealtWith = [...good, ...skipped].map(({ wordStart, wordEnd }) => ({
      from: wordStart,
      to: wordEnd,
    }));
    const covered = joinWordRanges(dealtWith, Number.POSITIVE_INFINITY);
    return { ok: true, words, covered, windows: reports, skipped: skipped.length, elapsedMs };
  }

  return {
    async align(request: AlignRequest): Promise<AlignAnswer> {
      if (!request.sentences) return alignRanges(request);
      // The run is registered before anything waits, so that it can be cancelled at any time.
      const run: Run = { cancelled: false };
      runs.add(run);
      try {
        return await alignSentences(run, request);
      } finally {
        runs.delete(run);
        // Another run may still be active, so the state is reset by the last one to leave. The run
        // must be deleted before the size is checked.
        if (runs.size === 0) tell({ aligning: false, alignProgress: null });
      }
    },

    /** Cancels all runs. Finished windows stay in the cache. */
    cancelAlign(): boolean {
      // The flag reaches runs that are waiting or between windows, and `stop` reaches a worker at
      // once. Runs leave the set by themselves when `align` ends.
      for (const run of runs) {
        run.cancelled = true;
        run.stop?.();
      }
      return runs.size > 0;
    },
  };
}
