export class TimeLimitError extends Error {
  override name = 'TimeLimitError';
}

/**
 * Gives work a signal that also fires when its time is over; then the call fails with a `TimeLimitError`, whatever the
 * work makes of it. (`AbortSignal.any` with `AbortSignal.timeout` looks the same, but Node 20 may throw their link away
 * with the next garbage, and then neither the stop nor the limit is ever heard.)
 */
export async function withTimeLimit<Result>(
  milliseconds: number,
  signal: AbortSignal | undefined,
  work: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const hand = new AbortController();
  const stop = () => hand.abort(signal?.reason);
  let isOver = false;
  const timer = setTimeout(() => {
    isOver = !signal?.aborted;
    hand.abort(new TimeLimitError('out of time'));
  }, milliseconds);
  if (signal?.aborted) stop();
  signal?.addEventListener('abort', stop, { once: true });
  try {
    return await work(hand.signal);
  } catch (error) {
    throw isOver ? hand.signal.reason : error;
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', stop);
  }
}

/** For work that heeds no signal: it goes on, but nobody waits for it any more. */
export function unlessAborted<Result>(work: Promise<Result>, signal: AbortSignal): Promise<Result> {
  return new Promise((resolve, reject) => {
    const stop = () => reject(signal.reason);
    if (signal.aborted) stop();
    signal.addEventListener('abort', stop, { once: true });
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', stop));
  });
}
