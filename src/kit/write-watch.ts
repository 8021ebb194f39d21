/**
 * Lets a removal find out whether anything that may matter to it happened while it looked round. A write counts when it
 * begins and when it ends, since it may begin before a scan and land only behind it.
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

    /** Answers a test that is true as long as a write runs, and for good once anything has happened since now. */
    start(): () => boolean {
      const before = changes;
      return () => running > 0 || changes !== before;
    },
  };
}
