import { realpathSync } from 'node:fs';
import { basename, dirname, resolve } from 'node:path';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { createWriteWatch } from '#kit/write-watch.ts';
import { norm } from './source-names.ts';

/** So long a copy is spared that no project names yet: the user may only be about to make one. */
const SOURCE_GRACE_MS = 10 * 60_000;

export type SourceActivity = ReturnType<typeof createSourceActivity>;

/** What happens in the source library, for those who clean it. One instance for the whole application. */
export function createSourceActivity(sourceMediaDir: string, now: () => number = Date.now) {
  const recentSources = new Map<string, number>();
  const watch = createWriteWatch();
  const isOld = (at: number) => now() - at >= SOURCE_GRACE_MS;

  const liesInLibrary = (path: string) => {
    const dir = dirname(resolve(path));
    if (dir === resolve(sourceMediaDir)) return true;
    try {
      return dir === realpathSync.native(sourceMediaDir);
    } catch {
      return false;
    }
  };

  return {
    /** Call it with each library file that is given to the page. */
    noteSourceHandedOut(path: string): void {
      for (const [name, at] of recentSources) if (isOld(at)) recentSources.delete(name);
      if (path && liesInLibrary(path)) recentSources.set(basename(path), now());
      watch.note();
    },

    isRecent: (name: string): boolean =>
      [...recentSources].some(([recent, at]) => norm(recent) === norm(name) && !isOld(at)),

    /** Runs whatever puts a file into the library or finds one there for the page. */
    sourceWrite: watch.during,

    /** Answers a test whether anything was taken in or handed out since now. */
    watchSources: watch.start,

    /** One cleaning at a time. */
    inSourcesQueue: createSerialQueue(),
  };
}
