import type { FilmTiming } from '../timing.ts';

/**
 * For tests: between `hold` and `release`, the word times of every clip are being measured, and no preview is wanted.
 */
export function timingByHand(): FilmTiming & { hold(): void; release(): void } {
  let waiting: (() => void)[] | null = null;
  return {
    hold() {
      waiting = [];
    },
    release() {
      for (const end of waiting ?? []) end();
      waiting = null;
    },
    pendingFor: () => waiting !== null,
    settled: (_projectId, _clipIds, signal) =>
      new Promise((resolve) => {
        if (!waiting) return resolve();
        waiting.push(resolve);
        signal?.addEventListener('abort', () => resolve());
      }),
    confirm: async () => false,
  };
}
