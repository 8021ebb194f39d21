// Layers that are on at the same time stand in rows.
import { clamp } from '#shared/numbers.ts';
import type { Layer } from '#shared/project/project-types.ts';

const ROW_PX = { most: 24, least: 8 };
/** More rows get lower, so that the stage keeps its room. */
const LANE_PX = 72;

/** `rows` runs parallel to the layers. Each takes the first row that has room for it. */
export function layerRows(layers: readonly Pick<Layer, 'from' | 'to'>[] = []) {
  const ends: number[] = [];
  const rows: number[] = [];
  for (const [place, { from, to }] of [...layers.entries()].sort(
    ([, one], [, other]) => one.from - other.from,
  )) {
    const free = ends.findIndex((end) => end <= from);
    rows[place] = free < 0 ? ends.length : free;
    ends[rows[place]] = to;
  }
  const rowPx = clamp(Math.floor(LANE_PX / ends.length), ROW_PX.least, ROW_PX.most);
  return { rows, rowPx, height: ends.length * rowPx };
}
