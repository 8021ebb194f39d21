/** Waits for a free place, the heaviest work first, and passes on the signal that ends it. */
export type InTurn = <Result>(
  work: (signal: AbortSignal) => Promise<Result>,
  weight?: number,
) => Promise<Result>;

/**
 * Runs jobs side by side and answers as if they had run one after another: in their order, or with the failure of the
 * first that failed. What stands behind a failed job is stopped. Only work inside `inTurn` takes one of the places, so
 * that a job can wait for another without holding it up.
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
        // Jobs that come together are compared before the first one enters.
        setImmediate(fill);
      });
      try {
        signal.throwIfAborted();
        return await work(signal);
      } finally {
        free += 1;
        // Later, so that a failure stops those behind it before one of them enters.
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
