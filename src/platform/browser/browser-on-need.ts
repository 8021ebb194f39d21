import { createSerialQueue } from '#kit/serial-queue.ts';
import type { RunningBrowser } from './browser.ts';

/** How long the browser waits for the next window once its last one is closed. */
const IDLE_MS = 30_000;

/** A browser that runs only while it has windows. */
export function createBrowserOnNeed(start: () => Promise<RunningBrowser>) {
  const inTurn = createSerialQueue();
  let running: RunningBrowser | null = null;
  /** What ends each open window. */
  const open = new Set<() => void>();
  let idle: NodeJS.Timeout | undefined;

  const end = () =>
    inTurn(async () => {
      const last = running;
      if (open.size > 0) return;
      running = null;
      await last?.browser.close();
    }).catch(() => {});

  return {
    /** Counts a window, whose `finish` is called when the browser ends under it. */
    enter(finish: () => void): Promise<RunningBrowser> {
      clearTimeout(idle);
      open.add(finish);
      // One at a time, so that a browser that is just ending gets no new window.
      return inTurn(async () => {
        if (running?.browser.connected) return running;
        running = await start();
        running.browser.on('disconnected', () => {
          for (const each of [...open]) each();
        });
        return running;
      });
    },
    leave(finish: () => void): void {
      if (open.delete(finish) && open.size === 0) idle = setTimeout(end, IDLE_MS).unref();
    },
    /** For the end of the application. */
    async close(): Promise<void> {
      clearTimeout(idle);
      open.clear();
      await end();
    },
  };
}
