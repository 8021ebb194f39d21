const FIRST_PAUSE_MS = 2000;
const LONGEST_PAUSE_MS = 5 * 60_000;

const running = new Set<string>();

/** Repeats an attempt with growing pauses until it returns true. Under the same key only one is repeated. */
export async function repeatLater(key: string, attempt: () => Promise<boolean>): Promise<void> {
  if (running.has(key)) return;
  running.add(key);
  try {
    let pauseMs = FIRST_PAUSE_MS;
    do {
      await new Promise((done) => setTimeout(done, pauseMs));
      pauseMs = Math.min(2 * pauseMs, LONGEST_PAUSE_MS);
    } while (!(await attempt()));
  } finally {
    running.delete(key);
  }
}
