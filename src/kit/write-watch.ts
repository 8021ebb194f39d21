/**
 * Tells a clean-up whether files may have been written while it searched for unused ones. A write counts at its start
 * and at its end, because it may start before the search and finish after it.
 */
export function createWriteWatch() {
  let changes = 0;
  let running = 0;

  return {
    note(): void {
      changes += 1;
    },

    async during<Result>(write: () => Promise<Result> | Result): Promise<Result> {
      changes += 1;
      running += 1;
      try {
        return await write();
      } finally {
        running -= 1;
        changes += 1;
      }
    },

    /**
     * Returns a function that is true while a write is running, and stays true once any write has started or ended
     * since this call.
     */
    start(): () => boolean {
      const before = changes;
      return () => running > 0 || changes !== before;
    },
  };
}
