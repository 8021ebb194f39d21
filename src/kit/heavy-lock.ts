import { createSerialQueue } from './serial-queue.ts';

const BACKGROUND_QUIET_MS = 2000;
const BACKGROUND_QUIET_MAX_MS = 30_000;

/** The result of a background job that didn't start, because work for the user was waiting. */
export const YIELDED = Symbol('yielded');
/** The result of a background job that was interrupted. */
export const PREEMPTED = Symbol('preempted');

/** How a running background job learns that it must stop. */
export interface BackgroundSlot {
  /** True when work for the user is waiting. The job must end immediately. */
  readonly preempted: boolean;
  /** Set by the job: a function that interrupts its work. */
  onPreempt?: () => void;
}

interface HeavyLockOptions {
  now?: () => number;
  /** How many milliseconds no work for the user may have run before background work starts. */
  quietMs?: number;
}

export type HeavyLock = ReturnType<typeof createHeavyLock>;

/**
 * Allows one heavy media job at a time in the whole application. Jobs that the user waits for run in order. Background
 * jobs let them go first, even in the middle of their own work. A running job must not ask for the lock again, since it
 * would wait for itself.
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

  /** Returns false when the run was cancelled in the meantime. */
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
     * Runs a background job when no work for the user is running. An interrupted job starts again from the beginning,
     * each time after a longer pause, so that less work is wasted while the user is busy. Null when the run was
     * cancelled.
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
