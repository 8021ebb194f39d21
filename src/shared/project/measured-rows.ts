type TimedRow = [start: number, end: number, ...more: unknown[]];

/** Returns what of these rows lies outside of the ranges. */
export const outside = <Row extends TimedRow>(rows: readonly Row[], ranges: readonly TimedRow[]): Row[] =>
  ranges.reduce<readonly Row[]>(
    (left, [from, to]) =>
      left
        .flatMap(([start, end, ...more]) => [
          [start, Math.min(end, from), ...more] as Row,
          [Math.max(start, to), end, ...more] as Row,
        ])
        .filter(([start, end]) => end > start),
    rows,
  ) as Row[];
