export type SerialQueue = <Result>(job: () => Promise<Result> | Result) => Promise<Result>;

/** Runs jobs one at a time in the order of their calls. A failed job doesn't affect the others. */
export function createSerialQueue(): SerialQueue {
  let last: Promise<unknown> = Promise.resolve();
  return (job) => {
    const run = last.then(job);
    last = run.catch(() => {});
    return run;
  };
}
