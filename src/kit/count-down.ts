import { setTimeout as sleep } from 'node:timers/promises';

const TICK_MS = 1000;
/** Milliseconds. A timer that is later than this had to wait for a computer that slept. */
const LATE_MS = 1000;

/** Whether the computer slept during a timer that began at `since`, on the clock of `performance.now()`. */
export const hasSlept = (since: number, milliseconds: number) =>
  performance.now() - since > milliseconds + LATE_MS;

interface CountDown {
  /** Ends it early. */
  signal?: AbortSignal;
  /** Called every second with the milliseconds that are left. */
  onTick?(leftMs: number): void;
}

/**
 * Waits before something happens that the user, or work that is still running, could prevent. Neither has any time while
 * the computer sleeps. Returns whether the time is over.
 */
export async function countDown(milliseconds: number, { signal, onTick }: CountDown = {}): Promise<boolean> {
  let wasLate = false;
  for (let leftMs = milliseconds; leftMs > 0 && !signal?.aborted; ) {
    const since = performance.now();
    onTick?.(leftMs);
    const tickMs = Math.min(leftMs, TICK_MS);
    await sleep(tickMs, null, { signal }).catch(() => {});
    const isLate = hasSlept(since, tickMs);
    // One late second is a sleep. When all are late, the system slows down what runs in the background.
    if (!isLate || wasLate) leftMs -= tickMs;
    wasLate = isLate;
  }
  return !signal?.aborted;
}
