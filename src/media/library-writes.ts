import { createSerialQueue } from '#kit/serial-queue.ts';
import { createWriteWatch } from '#kit/write-watch.ts';

export type LibraryWrites = ReturnType<typeof createLibraryWrites>;

/**
 * Prevents files of the user's library from being deleted while something is about to use them. The application has one
 * instance.
 */
export function createLibraryWrites() {
  const writes = createWriteWatch();
  const activity = createWriteWatch();

  return {
    /**
     * Everything that adds, copies, shows again or removes files runs in this queue, one at a time. Dialogs and long
     * work run outside it.
     */
    inAssetsQueue: createSerialQueue(),

    /**
     * Runs a write that may name library files, such as saving a project, a template or the look kept for new clips.
     */
    usageWrite: <Result>(write: () => Promise<Result> | Result): Promise<Result> =>
      activity.during(() => writes.during(write)),

    /** Notes that a project was opened or the library was changed. */
    noteAssetActivity: activity.note,

    /** Used before a removal that the user asked for. Returns a test whether anything was written since. */
    watchWrites: writes.start,

    /** Used before the clean-up at the start, which stops when there is any activity. */
    watchActivity: activity.start,
  };
}
