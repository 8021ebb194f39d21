import { realpathSync } from 'node:fs';
import { basename, dirname, resolve } from 'node:path';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { createWriteWatch } from '#kit/write-watch.ts';
import { norm } from './source-names.ts';

/** How long a new video stays in the library without a project, since the user may be about to create one. */
const SOURCE_GRACE_MS = 10 * 60_000;

export type SourceActivity = ReturnType<typeof createSourceActivity>;

/** Records changes in the source library, for the clean-up. The whole application shares one instance. */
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
    /** Must be called for each library file that is given to the page. */
    noteSourceHandedOut(path: string): void {
      for (const [name, at] of recentSources) if (isOld(at)) recentSources.delete(name);
      if (path && liesInLibrary(path)) recentSources.set(basename(path), now());
      watch.note();
    },

    isRecent: (name: string): boolean =>
      [...recentSources].some(([recent, at]) => norm(recent) === norm(name) && !isOld(at)),

    /** Must wrap everything that adds a file to the library or finds one there for the page. */
    sourceWrite: watch.during,

    /** Returns a function that tells whether a file was added or given to the page since this call. */
    watchSources: watch.start,

    /** Only one clean-up runs at a time. */
    inSourcesQueue: createSerialQueue(),
  };
}
