/** Resolves when the signal is aborted. */
export const aborted = (signal: AbortSignal): Promise<null> =>
  new Promise((resolve) => {
    if (signal.aborted) resolve(null);
    else signal.addEventListener('abort', () => resolve(null), { once: true });
  });

/** Runs work that can't take a signal itself. `stop` ends it, and is called when the signal is aborted meanwhile. */
export async function stoppedWith<Result>(
  signal: AbortSignal | undefined,
  stop: () => unknown,
  work: () => Promise<Result>,
): Promise<Result> {
  const end = () => void Promise.resolve(stop()).catch(() => {});
  signal?.addEventListener('abort', end);
  try {
    return await work();
  } finally {
    signal?.removeEventListener('abort', end);
  }
}
