import type { HeavyLock } from '#kit/heavy-lock.ts';

/** What renders, stills and bakes pass through, so that one of them runs at a time. */
export function createHeavyMedia({ withHeavyLock }: Pick<HeavyLock, 'withHeavyLock'>) {
  let shortRenders = 0;
  const afterRenders = new Set<() => void>();
  return {
    /** Called whenever the last video render has ended. */
    afterRenders,

    withHeavyMediaLock: withHeavyLock,

    /** Video renders that run or wait for their turn. Other work holds back while there are any. */
    shortRendersActive: () => shortRenders,

    /** Runs one video render under the lock and counts it from the moment it is asked for. */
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
