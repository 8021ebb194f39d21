/**
 * Fetches what was ordered without another press. The server deletes it after a day, and the user may never press again.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { A_DAY, type Patience, untilFinal } from '#kit/patience.ts';

interface Fetching {
  stop: AbortController;
  /** Ends the present pause, so that somebody who asks again doesn't have to wait for it. */
  askedAgain: AbortController;
  ended: Promise<void>;
}

/**
 * `fetchAll` tries once for the orders under a key. It returns whether the server may hold nothing more of them, for
 * whichever user. Until then it is repeated with growing pauses.
 */
export function createArriving(
  fetchAll: (key: string, signal: AbortSignal) => Promise<boolean>,
  { firstMs, longestMs }: Pick<Patience, 'firstMs' | 'longestMs'> = A_DAY,
) {
  const endless: Patience = { firstMs, longestMs, attempts: Number.POSITIVE_INFINITY };
  const fetches = new Map<string, Fetching>();
  let isQuitting = false;

  async function carry(key: string, fetching: Omit<Fetching, 'ended'>): Promise<void> {
    const { signal } = fetching.stop;
    const attempt = async () => signal.aborted || fetchAll(key, signal).catch(() => false);
    do {
      fetching.askedAgain = new AbortController();
      // Somebody who presses again at once is faster.
      await sleep(firstMs, null, { signal }).catch(() => {});
      await untilFinal(attempt, Boolean, AbortSignal.any([signal, fetching.askedAgain.signal]), endless);
    } while (fetching.askedAgain.signal.aborted && !signal.aborted);
    fetches.delete(key);
  }

  return {
    /** While the same is being fetched, this adds another round, because something may have been ordered meanwhile. */
    fetchLater(key = ''): void {
      fetches.get(key)?.askedAgain.abort();
      if (fetches.has(key) || isQuitting) return;
      const fetching = { stop: new AbortController(), askedAgain: new AbortController() };
      fetches.set(key, Object.assign(fetching, { ended: carry(key, fetching) }));
    },
    /** Resolves when nothing is being fetched under the key. Whoever stops it asks again afterwards. */
    async stop(key: string): Promise<void> {
      const fetching = fetches.get(key);
      fetching?.stop.abort();
      await fetching?.ended;
    },
    /** Nothing is fetched any more, because the application quits. */
    stopAll(): void {
      isQuitting = true;
      for (const { stop } of fetches.values()) stop.abort();
    },
    idle: () => Promise.all([...fetches.values()].map(({ ended }) => ended)),
  };
}
