/**
 * Lets a limited number of jobs run at once, strictly in order of arrival. When the signal fires, waiting jobs reject
 * with its reason.
 */
export function createGate(limit: number, signal: AbortSignal) {
  const waiting: { enter: () => void; refuse: (reason: unknown) => void }[] = [];
  let inside = 0;
  signal.addEventListener('abort', () => {
    for (const { refuse } of waiting.splice(0)) refuse(signal.reason);
  });

  const fill = () => {
    while (inside < limit && waiting.length > 0) {
      inside += 1;
      waiting.shift()!.enter();
    }
  };

  return {
    async pass<Result>(work: () => Promise<Result>): Promise<Result> {
      signal.throwIfAborted();
      await new Promise<void>((enter, refuse) => {
        waiting.push({ enter, refuse });
        fill();
      });
      try {
        return await work();
      } finally {
        inside -= 1;
        fill();
      }
    },

    /** Lowers the limit permanently. Running jobs continue. */
    lower(next: number): void {
      limit = Math.min(limit, next);
    },
  };
}
