import type { HeavyLock } from '#kit/heavy-lock.ts';

/** Lets only one render, still or bake run at a time. */
export function createHeavyMedia({ withHeavyLock }: Pick<HeavyLock, 'withHeavyLock'>) {
  let shortRenders = 0;
  const afterRenders = new Set<() => void>();
  return {
    /** Registers a function that is called whenever the last video render has ended. */
    afterRenders,

    withHeavyMediaLock: withHeavyLock,

    /** Number of video renders that are running or waiting. Other work waits while there are any. */
    shortRendersActive: () => shortRenders,

    /** Runs one video render under the lock. It counts as active from the moment of the request. */
    async withShortRender<Result>(render: () => Promise<Result> | Result): Promise<Result> {
      shortRenders += 1;
      try {
        return await withHeavyLock(render);
      } finally {
        shortRenders -= 1;
        if (shortRenders === 0) for (const listener of afterRenders) listener();
      }
    },
  };
}
