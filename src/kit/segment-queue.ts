import { AsyncResource } from 'node:async_hooks';

export type SegmentQueue = ReturnType<typeof createSegmentQueue>;

/**
 * Runs jobs one at a time in the order of their calls. Waiting jobs can be cancelled. `onIdle` is called each time the
 * queue becomes empty.
 */
export function createSegmentQueue({ onIdle = () => {} }: { onIdle?: () => void } = {}) {
  const waiting: (() => Promise<void>)[] = [];
  let running = false;
  let wanted: AbortController | undefined;

  const startNext = () => {
    if (running) return wanted?.abort();
    const start = waiting.shift();
    if (!start) return onIdle();
    running = true;
    void start().then(() => {
      running = false;
      wanted = undefined;
      startNext();
    });
  };

  return {
    /**
     * When the signal fires while the job is waiting, the call throws an error with the code "aborted". Once the job
     * runs, it must handle the signal itself.
     */
    run<Result>(job: () => Promise<Result> | Result, signal?: AbortSignal): Promise<Result> {
      return new Promise((resolve, reject) => {
        const refuse = () => reject(Object.assign(new Error('aborted'), { code: 'aborted' }));
        if (signal?.aborted) return refuse();
        const leave = () => {
          waiting.splice(waiting.indexOf(start), 1);
          refuse();
        };
        // Keeps the async context of the caller. Otherwise the job would run in the context of the job before it.
        const start = AsyncResource.bind(async () => {
          signal?.removeEventListener('abort', leave);
          await Promise.resolve().then(job).then(resolve, reject);
        });
        signal?.addEventListener('abort', leave, { once: true });
        waiting.push(start);
        startNext();
      });
    },

    /** For a running job that can let others go first. The signal fires as soon as another job is waiting. */
    wanted(): AbortSignal {
      wanted ??= new AbortController();
      if (waiting.length > 0) wanted.abort();
      return wanted.signal;
    },

    idle: () => !running && waiting.length === 0,
    /** The number of waiting jobs and the running one. */
    size: () => waiting.length + (running ? 1 : 0),
  };
}
