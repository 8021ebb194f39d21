export type DownloadStops = ReturnType<typeof createDownloadStops>;

/**
 * Decides who can stop which download. The user can only stop downloads that the user started. Those for automatic
 * drafts are stopped by the drafts' code. It is told about every download of the user's by `onUserDownload`, so that it
 * can give way.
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
    /** A download calls this before it first awaits anything, and always calls `end` when it has ended. */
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

    /** Both functions return how many downloads were running. */
    stopDownloads: () => stopAll(user),
    stopAutomaticDownloads: () => stopAll(automatic),

    running: () => ({ user: user.size, automatic: automatic.size }),
  };
}
