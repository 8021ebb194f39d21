import { createCoalescer } from '#kit/coalescer.ts';
import { checkFeeds } from './check-feeds.ts';
import type { FeedSource } from './fetch-feed.ts';
import type { NewVideoRow, WatchScreen } from './requests.ts';
import { firstOfEach } from './watch-rules.ts';
import type { WatchStore } from './watch-store.ts';

export const WATCH_EVERY_MS = 3 * 3_600_000;
/** No check is made at the start when the last one was less than this long ago. */
const START_GAP_MS = 10 * 60_000;

interface WatchLoopOptions extends FeedSource {
  store: WatchStore;
  /** Gets all new videos of one check at once. */
  notify(alerts: NewVideoRow[]): void;
  onChange(): void;
  /** Null in an edition that announces every video immediately. */
  screen(): WatchScreen | null;
  everyMs?: number;
  now?: () => number;
}

export type WatchLoop = ReturnType<typeof createWatchLoop>;

export function createWatchLoop(options: WatchLoopOptions) {
  const { store, notify, onChange, fetchImpl, feedBase, timeoutMs } = options;
  const { everyMs = WATCH_EVERY_MS, now = Date.now } = options;
  let timer: NodeJS.Timeout | undefined;
  let isStopped = true;

  const check = (only?: string) =>
    checkFeeds({ store, fetchImpl, feedBase, timeoutMs, nowMs: now(), only, screen: options.screen() });

  async function releaseHeld(): Promise<NewVideoRow[]> {
    const due = await options
      .screen()
      ?.recheck()
      .catch(() => []);
    const released: NewVideoRow[] = [];
    for (const row of firstOfEach(due ?? [], ({ videoId }) => videoId))
      if (await store.addPending(row)) released.push(row);
    return released;
  }

  /** Checks all channels. A call during a running check gets that check's result. Never rejects. */
  const runNow = createCoalescer(async () => {
    const result = await check()
      .then(async ({ alerts, checked }) => ({ alerts: [...alerts, ...(await releaseHeld())], checked }))
      .catch(() => null);
    if (!result) return { alerts: [], checked: 0 };
    try {
      if (result.alerts.length > 0) notify(result.alerts);
    } catch {
      // The error is ignored, because the videos are on the home screen anyway.
    }
    onChange();
    return result;
  });

  /** Schedules the next check. The period starts at the end of the last one. */
  function schedule(): void {
    clearTimeout(timer);
    if (!isStopped) timer = setTimeout(() => void runNow().then(schedule), everyMs).unref();
  }

  async function isDue(gapMs: number): Promise<boolean> {
    const checkedAt = (await store.read().catch(() => null))?.checkedAt ?? 0;
    // A clock that was ahead for a while has left a time in the future.
    return !isStopped && (checkedAt === 0 || Math.abs(now() - checkedAt) >= gapMs);
  }

  return {
    runNow,

    async start(): Promise<void> {
      isStopped = false;
      schedule();
      if (await isDue(Math.min(START_GAP_MS, everyMs))) await runNow();
    },

    /** Restarts the timer, because timers stop while the computer sleeps. */
    async resume(): Promise<void> {
      if (!(await isDue(everyMs))) return;
      schedule();
      await runNow();
    },

    stop(): void {
      isStopped = true;
      clearTimeout(timer);
    },

    /** Reads a channel that was just added, without announcing its videos. If that fails, the next check does it. */
    async baseline(channelId: string): Promise<void> {
      await check(channelId).catch(() => {});
      onChange();
    },
  };
}
