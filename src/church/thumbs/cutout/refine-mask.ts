// Cleans the mask of a person. Models leave haze beside the shoulders, and islands such as the letters of a logo. The
// white outline would turn each of them into a blob, so only the body with its hair and soft edge is kept. Alpha values
// are never raised.

/** Alpha values range from 0 to 255. Distances are shares of the short side. */
const REFINE = {
  /** Areas with at least this alpha may be a body. */
  core: 128,
  /** Distances for fading are measured from pixels with at least this alpha. */
  strong: 153,
  /** A pixel with at least this alpha belongs to the body that it touches. Below, it is haze. */
  mid: 51,
  /** A second person is kept when it has at least this share of the first one's pixels. */
  keepRatio: 0.2,
  fringe: 0.006,
  /** Pixels. */
  minFringe: 2,
  fadeFrom: 0.05,
  fadeTo: 0.1,
};
/** The models' input isn't larger than this, so a finer grid would add no detail. */
const REFINE_GRID = 1024;
const FAR = 1e9;

interface Grid {
  values: Uint8Array;
  width: number;
  height: number;
  queue: Int32Array;
}

/** Returns the distance of each cell to the nearest seed. */
function chamfer({ width, height }: Grid, seeds: Uint8Array): Float32Array {
  const distances = new Float32Array(seeds).map((seed) => (seed ? 0 : FAR));
  for (const step of [1, -1]) {
    for (let y = step > 0 ? 0 : height - 1; y >= 0 && y < height; y += step) {
      const hasRowBehind = y - step >= 0 && y - step < height;
      for (let x = step > 0 ? 0 : width - 1; x >= 0 && x < width; x += step) {
        const at = y * width + x;
        let least = distances[at]!;
        if (least === 0) continue;
        if (x - step >= 0 && x - step < width) least = Math.min(least, distances[at - step]! + 1);
        if (hasRowBehind) {
          const behind = at - step * width;
          least = Math.min(least, distances[behind]! + 1);
          if (x > 0) least = Math.min(least, distances[behind - 1]! + Math.SQRT2);
          if (x < width - 1) least = Math.min(least, distances[behind + 1]! + Math.SQRT2);
        }
        distances[at] = least;
      }
    }
  }
  return distances;
}

/**
 * Spreads a mark from the first cells in the queue to connected cells with at least `threshold`. Returns the number of
 * marked cells.
 */
function flood(grid: Grid, marks: Int32Array, tag: number, queued: number, threshold: number): number {
  const { values, width, height, queue } = grid;
  let count = queued;
  for (let next = 0; next < count; next++) {
    const x = queue[next]! % width;
    const y = (queue[next]! - x) / width;
    for (let row = Math.max(0, y - 1); row <= y + 1 && row < height; row++) {
      for (let column = Math.max(0, x - 1); column <= x + 1 && column < width; column++) {
        const at = row * width + column;
        if (marks[at] !== 0 || values[at]! < threshold) continue;
        marks[at] = tag;
        queue[count++] = at;
      }
    }
  }
  return count;
}

/**
 * Clears every pixel that isn't connected to a seed, except soft ones close to the edge. Returns the connected region.
 */
function trimToBody(grid: Grid, seeds: Uint8Array): Uint8Array {
  const { values, queue } = grid;
  const marks = new Int32Array(values.length);
  let queued = 0;
  for (let at = 0; at < values.length; at++) {
    if (!seeds[at] || values[at]! < REFINE.core) continue;
    marks[at] = 1;
    queue[queued++] = at;
  }
  flood(grid, marks, 1, queued, REFINE.mid);
  const region = new Uint8Array(marks);
  const fringe = Math.max(REFINE.minFringe, Math.min(grid.width, grid.height) * REFINE.fringe);
  const near = chamfer(grid, region);
  for (let at = 0; at < values.length; at++) {
    if (!region[at] && (values[at]! >= REFINE.mid || near[at]! > fringe)) values[at] = 0;
  }
  return region;
}

/** Changes the values directly. */
function refineGrid(values: Uint8Array, width: number, height: number): Uint8Array {
  const grid = { values, width, height, queue: new Int32Array(values.length) };
  const labels = new Int32Array(values.length);
  const counts = [0];
  for (let at = 0; at < values.length; at++) {
    if (labels[at] !== 0 || values[at]! < REFINE.core) continue;
    labels[at] = counts.length;
    grid.queue[0] = at;
    counts.push(flood(grid, labels, counts.length, 1, REFINE.core));
  }
  if (counts.length === 1) return values;
  const least = REFINE.keepRatio * counts.reduce((most, count) => Math.max(most, count));
  const seeds = values.map((_, at) => Number(counts[labels[at]!]! >= least));
  const region = trimToBody(grid, seeds);

  // Fades by distance from the body. Eroding the mask instead would make holes in the body's edge.
  const body = region.map((isIn, at) => Number(isIn && values[at]! >= REFINE.strong));
  const distances = chamfer(grid, body);
  const shortSide = Math.min(width, height);
  const [from, to] = [shortSide * REFINE.fadeFrom, shortSide * REFINE.fadeTo];
  let hasFaded = false;
  for (let at = 0; at < values.length; at++) {
    if (!region[at] || distances[at]! <= from) continue;
    values[at] = Math.max(0, Math.floor((values[at]! * (to - distances[at]!)) / (to - from)));
    hasFaded = true;
  }
  // Fading may have separated parts from the body, so they are removed again.
  if (hasFaded) trimToBody(grid, seeds);
  return values;
}

export function refineMask(alpha: Uint8Array, width: number, height: number): Uint8Array {
  const mask = new Uint8Array(alpha.subarray(0, width * height));
  const factor = Math.max(1, Math.ceil(Math.max(width, height) / REFINE_GRID));
  if (factor === 1) return refineGrid(mask, width, height);

  const [columns, rows] = [Math.ceil(width / factor), Math.ceil(height / factor)];
  const columnOf = new Int32Array(width).map((_, x) => Math.floor(x / factor));
  const peaks = new Uint8Array(columns * rows);
  for (let y = 0; y < height; y++) {
    const row = Math.floor(y / factor) * columns;
    for (let x = 0; x < width; x++) {
      const cell = row + columnOf[x]!;
      if (mask[y * width + x]! > peaks[cell]!) peaks[cell] = mask[y * width + x]!;
    }
  }
  const kept = refineGrid(peaks.slice(), columns, rows);
  for (let y = 0; y < height; y++) {
    const row = Math.floor(y / factor) * columns;
    for (let x = 0; x < width; x++) {
      const cell = row + columnOf[x]!;
      if (kept[cell] === peaks[cell]) continue;
      mask[y * width + x] = Math.floor((mask[y * width + x]! * kept[cell]!) / peaks[cell]!);
    }
  }
  return mask;
}
