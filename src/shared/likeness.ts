/**
 * Returns how alike two stretches of numbers are, from -1 to 1, however large their values are. Returns null when both are
 * too steady to tell. `spread` is the sum of the squared distances from the mean.
 */
export function likeness(
  one: ArrayLike<number>,
  from: number,
  other: ArrayLike<number>,
  at: number,
  count: number,
  isSteady: (spread: number, sum: number, count: number) => boolean,
): number | null {
  let [sumOne, sumOther, squaresOne, squaresOther, products] = [0, 0, 0, 0, 0];
  for (let step = 0; step < count; step += 1) {
    const [a, b] = [one[from + step] ?? 0, other[at + step] ?? 0];
    sumOne += a;
    sumOther += b;
    squaresOne += a * a;
    squaresOther += b * b;
    products += a * b;
  }
  const spreadOne = squaresOne - sumOne ** 2 / count;
  const spreadOther = squaresOther - sumOther ** 2 / count;
  if (isSteady(spreadOne, sumOne, count) && isSteady(spreadOther, sumOther, count)) return null;
  const product = spreadOne * spreadOther;
  return product > 0 ? (products - (sumOne * sumOther) / count) / Math.sqrt(product) : 0;
}
