/** What the work answers, or `stopped` as soon as the signal fires: a silent server never holds up a stop. */
export async function orStopped<Answer, const Stopped>(
  signal: AbortSignal | undefined,
  work: () => Promise<Answer>,
  stopped: Stopped,
  onStop?: () => unknown,
): Promise<Answer | Stopped> {
  if (signal?.aborted) return stopped;
  let stop = () => {};
  const ended = new Promise<Stopped>((resolve) => {
    stop = () => {
      onStop?.();
      resolve(stopped);
    };
  });
  signal?.addEventListener('abort', stop);
  try {
    return await Promise.race([work(), ended]);
  } finally {
    signal?.removeEventListener('abort', stop);
  }
}
