import { unlessAborted } from '#kit/time-limit.ts';

/**
 * Returns the result of the work, or `stopped` as soon as the signal fires, so that a server that doesn't answer never
 * delays a stop.
 */
export async function orStopped<Answer, const Stopped>(
  signal: AbortSignal | undefined,
  work: () => Promise<Answer>,
  stopped: Stopped,
  onStop?: () => unknown,
): Promise<Answer | Stopped> {
  if (!signal) return work();
  if (signal.aborted) return stopped;
  return unlessAborted(work(), signal).catch((error) => {
    if (!signal.aborted) throw error;
    onStop?.();
    return stopped;
  });
}
