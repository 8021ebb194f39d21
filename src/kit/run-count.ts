/** Counts how often some work is running at the moment, for code that must not interrupt it. */
export function createRunCount() {
  let running = 0;
  return {
    isRunning: () => running > 0,
    async during<Result>(work: () => Promise<Result>): Promise<Result> {
      running += 1;
      try {
        return await work();
      } finally {
        running -= 1;
      }
    },
  };
}
