import { AsyncResource } from 'node:async_hooks';

export type SegmentQueue = ReturnType<typeof createSegmentQueue>;

/**
 * Runs jobs one at a time in the order they came, and lets a waiting one leave. `onIdle` runs each time the
 * queue has drained.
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
    /** A signal that fires while the job waits fails the call with the code "aborted"; later it is the job's own affair. */
    run<Result>(job: () => Promise<Result> | Result, signal?: AbortSignal): Promise<Result> {
      return new Promise((resolve, reject) => {
        const refuse = () => reject(Object.assign(new Error('aborted'), { code: 'aborted' }));
        if (signal?.aborted) return refuse();
        const leave = () => {
          waiting.splice(waiting.indexOf(start), 1);
          refuse();
        };
        // The job runs on behalf of whoever queued it, and not of the one whose end starts it.
        const start = AsyncResource.bind(async () => {
          signal?.removeEventListener('abort', leave);
          await Promise.resolve().then(job).then(resolve, reject);
        });
        signal?.addEventListener('abort', leave, { once: true });
        waiting.push(start);
        startNext();
      });
    },

    /** For a running job that would rather give way: fires as soon as another one waits. */
    wanted(): AbortSignal {
      wanted ??= new AbortController();
      if (waiting.length > 0) wanted.abort();
      return wanted.signal;
    },

    idle: () => !running && waiting.length === 0,
    /** Those that wait, and the one that runs. */
    size: () => waiting.length + (running ? 1 : 0),
  };
}
