/** A larger table would take seconds. Even a song of twenty minutes needs far less. */
export const MAX_CELLS = 64_000_000;

/** Returns the indexes, in both lists, of the longest common subsequence. */
export function commonPairs(one: readonly string[], other: readonly string[]): [number, number][] {
  const width = other.length + 1;
  if (one.length * width > MAX_CELLS) return [];
  const shared = new Uint16Array((one.length + 1) * width);
  const from = (row: number, column: number) => shared[row * width + column]!;
  for (let row = one.length - 1; row >= 0; row--) {
    for (let column = other.length - 1; column >= 0; column--) {
      shared[row * width + column] =
        one[row] === other[column]
          ? from(row + 1, column + 1) + 1
          : Math.max(from(row + 1, column), from(row, column + 1));
    }
  }
  const pairs: [number, number][] = [];
  for (let row = 0, column = 0; row < one.length && column < other.length; ) {
    if (one[row] === other[column]) pairs.push([row++, column++]);
    else if (from(row + 1, column) >= from(row, column + 1)) row++;
    else column++;
  }
  return pairs;
}
