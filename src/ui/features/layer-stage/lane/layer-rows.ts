import { clamp } from '#shared/numbers.ts';
import type { Layer } from '#shared/project/project-types.ts';

const ROW_PX = { most: 24, least: 8 };
/** With more rows, each becomes lower, so that the stage keeps its size. */
const LANE_PX = 72;

/** Returns each layer's row, in the order of the layers. A layer uses the first row with room for it. */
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
