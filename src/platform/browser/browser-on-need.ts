import { createSerialQueue } from '#kit/serial-queue.ts';
import type { RunningBrowser } from './browser.ts';

/** How many milliseconds the browser stays ready for a new window after its last one was closed. */
const IDLE_MS = 30_000;

/** A browser that runs only while it has windows. */
export function createBrowserOnNeed(start: () => Promise<RunningBrowser>) {
  const inTurn = createSerialQueue();
  let running: RunningBrowser | null = null;
  /** One function for each open window, which is called when the browser ends. */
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
    /**
     * Registers a window and starts the browser if needed. `finish` is called when the browser ends while the window is
     * open.
     */
    enter(finish: () => void): Promise<RunningBrowser> {
      clearTimeout(idle);
      open.add(finish);
      // Calls run one at a time, so that a browser that is ending gets no new window.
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
    /** Ends the browser when the application ends. */
    async close(): Promise<void> {
      clearTimeout(idle);
      open.clear();
      await end();
    },
  };
}
