import { setTimeout as sleep } from 'node:timers/promises';

/** Each pause between two attempts is twice as long as the one before, up to the longest. */
export interface Patience {
  firstMs: number;
  longestMs: number;
  attempts: number;
}

/** Lasts for a day, which is how long the server keeps results. */
export const A_DAY: Patience = { firstMs: 2000, longestMs: 5 * 60_000, attempts: 295 };

/** Repeats an attempt until its result is final, or the caller stops. Returns the last result. */
export async function untilFinal<Result>(
  attempt: () => Promise<Result>,
  isFinal: (result: Result) => boolean,
  signal: AbortSignal,
  { firstMs, longestMs, attempts }: Patience = A_DAY,
): Promise<Result> {
  for (let count = 1, pauseMs = firstMs; ; count += 1, pauseMs = Math.min(2 * pauseMs, longestMs)) {
    const result = await attempt();
    if (isFinal(result) || signal.aborted || count >= attempts) return result;
    await sleep(pauseMs, null, { signal }).catch(() => {});
  }
}
