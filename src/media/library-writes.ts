import { createSerialQueue } from '#kit/serial-queue.ts';
import { createWriteWatch } from '#kit/write-watch.ts';

export type LibraryWrites = ReturnType<typeof createLibraryWrites>;

/**
 * Keeps whoever deletes files of the user's library from deleting one that is about to be used. One instance for the
 * whole application.
 */
export function createLibraryWrites() {
  const writes = createWriteWatch();
  const activity = createWriteWatch();

  return {
    /** Every add, copy, unhiding and removal of every kind takes its turn here. Dialogs and long work stay outside. */
    inAssetsQueue: createSerialQueue(),

    /** Runs a write that may name library files: of a project, a template or the kept look. */
    usageWrite: <Result>(write: () => Promise<Result> | Result): Promise<Result> =>
      activity.during(() => writes.during(write)),

    /** A project was opened, or the library itself was changed. */
    noteAssetActivity: activity.note,

    /** For removals that the user asked for: answers a test whether anything was written since now. */
    watchWrites: writes.start,

    /** For clearing up at the start, which gives way to any activity. */
    watchActivity: activity.start,
  };
}
