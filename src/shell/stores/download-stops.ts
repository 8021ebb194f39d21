export type DownloadStops = ReturnType<typeof createDownloadStops>;

/**
 * Who can stop which download. The user's stop reaches the user's downloads only; those made for automatic
 * drafts are stopped by their maker, which `onUserDownload` tells that it may have to step aside.
 */
export function createDownloadStops(onUserDownload: () => void) {
  const user = new Set<AbortController>();
  const automatic = new Set<AbortController>();
  let next = user;

  const stopAll = (stops: Set<AbortController>) => {
    const running = [...stops];
    for (const stop of running) stop.abort();
    return running.length;
  };

  return {
    /** A download takes this before its first wait, and calls `end` however it ends. */
    beginDownloadStop() {
      const stop = new AbortController();
      const stops = next;
      next = user;
      stops.add(stop);
      if (stops === user) queueMicrotask(onUserDownload);
      return { signal: stop.signal, end: () => void stops.delete(stop) };
    },

    /** Starts a download for an automatic draft. */
    startAutomatic<Result>(start: () => Result): Result {
      next = automatic;
      try {
        return start();
      } finally {
        next = user;
      }
    },

    /** Each answers how many were running. */
    stopDownloads: () => stopAll(user),
    stopAutomaticDownloads: () => stopAll(automatic),

    running: () => ({ user: user.size, automatic: automatic.size }),
  };
}
