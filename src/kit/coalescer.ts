/** Combines calls: every call that arrives while one is running gets the result of the running one. */
export function createCoalescer<Result>(work: () => Promise<Result>): () => Promise<Result> {
  let pending: Promise<Result> | null = null;
  return () => {
    pending ??= work().finally(() => {
      pending = null;
    });
    return pending;
  };
}
