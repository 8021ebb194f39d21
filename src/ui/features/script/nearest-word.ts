interface Edges {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

const outside = (at: number, from: number, to: number) => Math.max(from - at, at - to, 0);

/** Returns the index of the word that is nearest to a point: the nearest one of the line at its height. */
export function nearestWord(words: readonly Edges[], x: number, y: number): number {
  const distances = words.map(({ left, right, top, bottom }, index) => ({
    index,
    across: outside(x, left, right),
    down: outside(y, top, bottom),
  }));
  distances.sort((one, other) => one.down - other.down || one.across - other.across);
  return distances[0]?.index ?? -1;
}
