/**
 * Runs jobs with the same key one after another, in the order of their calls. Jobs with different keys don't wait for
 * each other.
 */
export function createKeyedQueue() {
  const tails = new Map<string, Promise<unknown>>();

  return {
    /** A failed job doesn't affect the jobs after it. */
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

    /** Resolves when no job is running or waiting, including jobs that are added in the meantime. */
    async idle(): Promise<void> {
      while (tails.size > 0) await Promise.all(tails.values());
    },
  };
}
