import { createSerialQueue } from './serial-queue.ts';

const BACKGROUND_QUIET_MS = 2000;
const BACKGROUND_QUIET_MAX_MS = 30_000;

/** Answered to a background job that gave way before it began. */
export const YIELDED = Symbol('yielded');
/** What a background job answers when it was stopped halfway. */
export const PREEMPTED = Symbol('preempted');

/** What a running background job is told. */
export interface BackgroundSlot {
  /** The user's work waits: end at once. */
  readonly preempted: boolean;
  /** Set by the job: what ends its work. */
  onPreempt?: () => void;
}

interface HeavyLockOptions {
  now?: () => number;
  /** How long the user's work must have rested before background work tries to enter. */
  quietMs?: number;
}

export type HeavyLock = ReturnType<typeof createHeavyLock>;

/**
 * Lets one heavy media job run at a time in the whole application. What the user waits for runs in the order it
 * was asked for; background work gives way to it, before it begins as well as halfway. A job must not ask for
 * the lock again from inside: it would wait for itself.
 */
export function createHeavyLock({
  now = Date.now,
  quietMs: baseQuietMs = BACKGROUND_QUIET_MS,
}: HeavyLockOptions = {}) {
  const inTurn = createSerialQueue();
  let foregroundWaiting = 0;
  let foregroundRuns = false;
  let background: { preempted: boolean; onPreempt?: () => void } | null = null;
  let foregroundEndedAt = now();

  const withHeavyLock = <Result>(job: () => Promise<Result> | Result): Promise<Result> => {
    foregroundWaiting += 1;
    if (background && !background.preempted) {
      background.preempted = true;
      background.onPreempt?.();
    }
    return inTurn(async () => {
      foregroundWaiting -= 1;
      foregroundRuns = true;
      try {
        return await job();
      } finally {
        foregroundRuns = false;
        foregroundEndedAt = now();
      }
    });
  };

  const withBackgroundLock = <Result>(
    job: (slot: BackgroundSlot) => Promise<Result> | Result,
  ): Promise<Result | typeof YIELDED> =>
    inTurn(async () => {
      if (foregroundWaiting > 0) return YIELDED;
      background = { preempted: false };
      try {
        return await job(background);
      } finally {
        background = null;
      }
    });

  /** False when the run was cancelled in the meantime. */
  const waitForQuiet = async (run: { readonly cancelled: boolean }, quietMs: number): Promise<boolean> => {
    while (!run.cancelled) {
      const quiet = foregroundWaiting === 0 && !foregroundRuns && now() - foregroundEndedAt >= quietMs;
      if (quiet) return true;
      const pause = Math.max(5, Math.min(250, quietMs));
      await new Promise((done) => setTimeout(done, pause));
    }
    return false;
  };

  return {
    withHeavyLock,
    withBackgroundLock,

    /**
     * Runs a job when the user's work rests, and again from its beginning each time it was stopped, after ever
     * longer rests: a busy user shouldn't pay for work that is thrown away. Null when the run was cancelled.
     */
    async runInBackground<Result>(
      run: { readonly cancelled: boolean },
      attempt: (slot: BackgroundSlot) => Promise<Result | typeof PREEMPTED>,
    ): Promise<{ answer: Result; preempted: number } | null> {
      let quietMs = baseQuietMs;
      let preempted = 0;
      while (await waitForQuiet(run, quietMs)) {
        const answer = await withBackgroundLock(attempt);
        if (answer === YIELDED) continue;
        if (answer !== PREEMPTED) return { answer, preempted };
        preempted += 1;
        quietMs = Math.min(BACKGROUND_QUIET_MAX_MS, 2 * quietMs);
      }
      return null;
    },
  };
}
