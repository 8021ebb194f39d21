/** Runs work on one key in the order it was asked for; work on different keys never waits for each other. */
export function createKeyedQueue() {
  const tails = new Map<string, Promise<unknown>>();

  return {
    /** Work that fails fails alone: what stands behind it still runs. */
    inTurn<Result>(key: string, work: () => Promise<Result> | Result): Promise<Result> {
      const run = (tails.get(key) ?? Promise.resolve()).then(work);
      const tail = run
        .catch(() => {})
        .then(() => {
          if (tails.get(key) === tail) tails.delete(key);
        });
      tails.set(key, tail);
      return run;
    },

    /** Resolves when nothing runs or waits, work that was asked for meanwhile included. */
    async idle(): Promise<void> {
      while (tails.size > 0) await Promise.all(tails.values());
    },
  };
}
