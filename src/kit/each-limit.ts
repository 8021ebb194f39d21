/**
 * Works on at most `lanes` items at once, and returns the results in the order of the list. Throws when one item fails.
 */
export async function eachLimit<Item, Result>(
  list: readonly Item[],
  lanes: number,
  work: (item: Item, index: number) => Promise<Result> | Result,
): Promise<Result[]> {
  const results: Result[] = [];
  let next = 0;
  const lane = async () => {
    while (next < list.length) {
      const index = next++;
      results[index] = await work(list[index]!, index);
    }
  };
  await Promise.all(Array.from({ length: Math.max(1, Math.min(lanes, list.length)) }, lane));
  return results;
}
