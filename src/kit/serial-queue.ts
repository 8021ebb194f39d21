export type SerialQueue = <Result>(job: () => Promise<Result> | Result) => Promise<Result>;

/** Runs jobs one at a time in the order they were given. A job that fails fails alone. */
export function createSerialQueue(): SerialQueue {
  let last: Promise<unknown> = Promise.resolve();
  return (job) => {
    const run = last.then(job);
    last = run.catch(() => {});
    return run;
  };
}
