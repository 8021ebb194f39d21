/** Runs work when a place is free, the heaviest first. The work gets a signal that tells it to stop. */
export type InTurn = <Result>(
  work: (signal: AbortSignal) => Promise<Result>,
  weight?: number,
) => Promise<Result>;

/**
 * Runs jobs in parallel, with the same result as if they had run one after another: all results in order, or the error
 * of the first failed job. Jobs after a failed one are stopped. Only work inside `inTurn` takes one of the limited
 * places, so a job may wait for another without blocking it.
 */
export async function sideBySide<Result>(
  places: number,
  jobs: readonly ((inTurn: InTurn) => Promise<Result>)[],
): Promise<Result[]> {
  const waiting: { weight: number; enter: () => void }[] = [];
  let free = places;
  const fill = () => {
    while (free > 0 && waiting.length > 0) {
      const heaviest = waiting.reduce((best, entry) => (entry.weight > best.weight ? entry : best));
      waiting.splice(waiting.indexOf(heaviest), 1);
      free -= 1;
      heaviest.enter();
    }
  };

  const stops = jobs.map(() => new AbortController());
  const ends = jobs.map(async (job, index) => {
    const { signal } = stops[index]!;
    const inTurn: InTurn = async (work, weight = 0) => {
      await new Promise<void>((enter) => {
        waiting.push({ weight, enter });
        // Waits a moment, so that jobs that arrive together are compared by weight before the first one starts.
        setImmediate(fill);
      });
      try {
        signal.throwIfAborted();
        return await work(signal);
      } finally {
        free += 1;
        // Waits a moment, so that a failure can stop the later jobs before one of them starts.
        setImmediate(fill);
      }
    };
    try {
      return await job(inTurn);
    } catch (error) {
      for (const stop of stops.slice(index + 1)) stop.abort();
      throw error;
    }
  });

  const results = await Promise.allSettled(ends);
  return results.map((result) => {
    if (result.status === 'rejected') throw result.reason;
    return result.value;
  });
}
