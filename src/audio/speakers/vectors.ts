export type Vector = readonly number[];

export function dot(one: Vector, other: Vector): number {
  let sum = 0;
  for (let at = 0; at < one.length; at++) sum += one[at]! * other[at]!;
  return sum;
}

/** Returns null for a vector of length 0. */
export function unit(vector: Vector): number[] | null {
  const length = Math.sqrt(dot(vector, vector));
  return length > 0 && Number.isFinite(length) ? vector.map((value) => value / length) : null;
}

/** Requires at least one vector. */
export const sumOf = (vectors: readonly Vector[]) =>
  vectors[0]!.map((_, at) => vectors.reduce((sum, vector) => sum + vector[at]!, 0));

export function centreOf(prints: readonly Vector[]): Vector {
  const sum = sumOf(prints);
  return unit(sum) ?? sum;
}

/** Returns null for an empty list. */
export const meanOf = (values: Vector) =>
  values.length > 0 ? values.reduce((sum, value) => sum + value, 0) / values.length : null;

export const ascending = (values: Vector) => values.toSorted((one, other) => one - other);

/** Returns the value below which this share of the values lies. */
export const quantile = (values: Vector, share: number): number | undefined =>
  ascending(values)[Math.floor(share * values.length)];
