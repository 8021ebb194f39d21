import { hasSlept } from './count-down.ts';

export class TimeLimitError extends Error {
  override name = 'TimeLimitError';
}

/** Milliseconds in which an answer can be read that arrived meanwhile. */
const MOMENT_MS = 5000;

/**
 * Calls `end` when the time is over. What runs on this computer stands still while it sleeps, and then gets its whole
 * time again.
 */
export function startLimit(milliseconds: number, end: () => void) {
  let since = performance.now();
  const restart = () => {
    since = performance.now();
    timer.refresh();
  };
  const timer = setTimeout(() => (hasSlept(since, milliseconds) ? restart() : end()), milliseconds);
  return { restart, stop: () => clearTimeout(timer) };
}

/**
 * Gives work a signal that also fires when its time is over. The call then throws a `TimeLimitError`, even if the work
 * ignores the signal. Transfers call `restart` whenever data arrives, because a slow connection may take as long as it
 * needs. (`AbortSignal.any` with `AbortSignal.timeout` isn't reliable: Node 20 may garbage-collect the
 * link between them, and then the signal never fires.)
 */
export async function withTimeLimit<Result>(
  milliseconds: number,
  signal: AbortSignal | undefined,
  work: (signal: AbortSignal, restart: () => void) => Promise<Result>,
): Promise<Result> {
  const hand = new AbortController();
  const stop = () => hand.abort(signal?.reason);
  let isOver = false;
  let since = performance.now();
  const end = () => {
    isOver = !signal?.aborted;
    hand.abort(new TimeLimitError('out of time'));
  };
  let timer = setTimeout(() => {
    if (hasSlept(since, milliseconds)) timer = setTimeout(end, MOMENT_MS);
    else end();
  }, milliseconds);
  const restart = () => {
    since = performance.now();
    timer.refresh();
  };
  if (signal?.aborted) stop();
  signal?.addEventListener('abort', stop, { once: true });
  try {
    return await work(hand.signal, restart);
  } catch (error) {
    throw isOver ? hand.signal.reason : error;
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', stop);
  }
}

/** Stops waiting for work that ignores signals. The work itself continues, but its result is dropped. */
export function unlessAborted<Result>(work: Promise<Result>, signal: AbortSignal): Promise<Result> {
  return new Promise((resolve, reject) => {
    const stop = () => reject(signal.reason);
    if (signal.aborted) stop();
    signal.addEventListener('abort', stop, { once: true });
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', stop));
  });
}
