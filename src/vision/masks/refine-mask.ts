/**
 * Improves the segmenter's rough masks: aligns the edge with edges in the picture, sharpens it and steadies it over
 * time. Masks from different machines must be identical, so every sum has a fixed order and only the four basic
 * operations are used. Every change of the result needs a new `MASK_VERSION`.
 */

const REFINE = { radius: 6, eps: 0.001, low: 38, high: 217 } as const;
/** Fewer grey levels keep the PNGs of a busy scene small without a visible difference. */
const MASK_LEVEL_STEP = 8;

const clampLevel = (level: number) => {
  const { low, high } = REFINE;
  if (level <= low) return 0;
  return level >= high ? 255 : Math.floor(((level - low) * 510 + (high - low)) / (2 * (high - low)));
};
const KEPT_ROWS = 2 * REFINE.radius + 2;
const SHARES = Float64Array.from({ length: 256 }, (_, level) => level / 255);
const CLAMPED = Uint8Array.from({ length: 256 }, (_, level) => clampLevel(level));
const STEPPED = Uint8Array.from({ length: 256 }, (_, level) =>
  Math.min(255, Math.floor((level + MASK_LEVEL_STEP / 2) / MASK_LEVEL_STEP) * MASK_LEVEL_STEP),
);

/**
 * Computes the box means of two planes whose rows arrive one by one from the top, as pairs of values. Only the rows of
 * the summed areas that a box can reach are kept, so that they stay in the processor's cache.
 */
class BoxMeans {
  readonly row: Float64Array;
  readonly width: number;
  readonly height: number;
  /** The first pair of each row is always 0. */
  readonly table: Float64Array;

  constructor(width: number, height: number) {
    this.width = width;
    this.height = height;
    this.row = new Float64Array(2 * width);
    this.table = new Float64Array(2 * (width + 1) * KEPT_ROWS);
  }

  startOf(tableRow: number): number {
    return (tableRow % KEPT_ROWS) * 2 * (this.width + 1);
  }

  /** Adds `row` as row `y` of the planes. */
  add(y: number): void {
    const { row, table } = this;
    const above = this.startOf(y) + 2;
    const own = this.startOf(y + 1) + 2;
    if (y === 0) table.fill(0, above, above + row.length);
    let one = 0;
    let other = 0;
    for (let at = 0; at < row.length; at += 2) {
      one += row[at]!;
      other += row[at + 1]!;
      table[own + at] = table[above + at]! + one;
      table[own + at + 1] = table[above + at + 1]! + other;
    }
  }

  /** Writes the means around row `y` into `row`. The boxes must end at the last added row. */
  read(y: number): void {
    const { row, table, width } = this;
    const { radius } = REFINE;
    const y0 = Math.max(0, y - radius);
    const y1 = Math.min(this.height, y + radius + 1);
    const top = this.startOf(y0);
    const bottom = this.startOf(y1);
    for (let x = 0; x < width; x += 1) {
      const x0 = x > radius ? x - radius : 0;
      const x1 = x + radius < width ? x + radius + 1 : width;
      const area = (x1 - x0) * (y1 - y0);
      const a = bottom + 2 * x1;
      const b = bottom + 2 * x0;
      const c = top + 2 * x1;
      const d = top + 2 * x0;
      row[2 * x] = (table[a]! - table[b]! - table[c]! + table[d]!) / area;
      row[2 * x + 1] = (table[a + 1]! - table[b + 1]! - table[c + 1]! + table[d + 1]!) / area;
    }
  }
}

/** Applies the guided filter of He, Sun and Tang with the frame's brightness as guide, and then limits the levels. */
function createGuidedRefine(width: number, height: number) {
  const { radius, eps } = REFINE;
  const luma = new Float32Array(width * height);
  /**
   * The steps use brightness and mask, their products with the brightness, and the slope and offset of the line that
   * fits them.
   */
  const values = new BoxMeans(width, height);
  const products = new BoxMeans(width, height);
  const lines = new BoxMeans(width, height);

  function addRow(y: number, rgba: Uint8Array, raw: Uint8Array): void {
    const { row: plain } = values;
    const { row: product } = products;
    for (let pair = 0, at = y * width; pair < plain.length; pair += 2, at += 1) {
      luma[at] = (299 * rgba[4 * at]! + 587 * rgba[4 * at + 1]! + 114 * rgba[4 * at + 2]!) / 255_000;
      const guide = luma[at]!;
      const person = SHARES[raw[at]!]!;
      plain[pair] = guide;
      plain[pair + 1] = person;
      product[pair] = guide * guide;
      product[pair + 1] = guide * person;
    }
    values.add(y);
    products.add(y);
  }

  function fitRow(y: number): void {
    values.read(y);
    products.read(y);
    const { row: plain } = values;
    const { row: product } = products;
    const { row: line } = lines;
    for (let pair = 0; pair < line.length; pair += 2) {
      const guide = plain[pair]!;
      const person = plain[pair + 1]!;
      const slope = (product[pair + 1]! - guide * person) / (product[pair]! - guide * guide + eps);
      line[pair] = slope;
      line[pair + 1] = person - slope * guide;
    }
    lines.add(y);
  }

  function writeRow(y: number, refined: Uint8Array): void {
    lines.read(y);
    const { row: line } = lines;
    for (let pair = 0, at = y * width; pair < line.length; pair += 2, at += 1) {
      const level = (line[pair]! * luma[at]! + line[pair + 1]!) * 255;
      refined[at] = level <= REFINE.low ? 0 : level >= REFINE.high ? 255 : CLAMPED[Math.round(level)]!;
    }
  }

  return (rgba: Uint8Array, raw: Uint8Array): Uint8Array => {
    const refined = new Uint8Array(width * height);
    // Each step runs behind the previous one by the reach of a box.
    for (let y = 0; y < height + 2 * radius; y += 1) {
      if (y < height) addRow(y, rgba, raw);
      if (y >= radius && y < height + radius) fitRow(y - radius);
      if (y >= 2 * radius) writeRow(y - 2 * radius, refined);
    }
    return refined;
  };
}

/**
 * Blends a mask with its neighbours in time. The mask itself counts twice as much as each neighbour. The result is
 * reduced to fewer levels.
 */
function temporalBlend(
  previous: Uint8Array | null,
  current: Uint8Array,
  next: Uint8Array | null,
): Uint8Array {
  const blended = new Uint8Array(current.length);
  const only = previous ?? next ?? current;
  for (let at = 0; at < current.length; at += 1) {
    const twice = 2 * current[at]!;
    const level =
      previous && next
        ? (previous[at]! + twice + next[at]! + 2) >> 2
        : ((2 * (twice + only[at]!) + 3) / 6) | 0;
    blended[at] = STEPPED[level]!;
  }
  return blended;
}

/** Results are one frame late: `push` returns the mask of the previous frame, and `finish` the last one. */
export function refinePipeline(width: number, height: number) {
  const guidedRefine = createGuidedRefine(width, height);
  let previous: Uint8Array | null = null;
  let current: Uint8Array | null = null;
  const advance = (next: Uint8Array | null) => {
    const done = current && temporalBlend(previous, current, next);
    [previous, current] = [next && current, next];
    return done;
  };
  return {
    push: (rgba: Uint8Array, raw: Uint8Array) => advance(guidedRefine(rgba, raw)),
    finish: () => advance(null),
  };
}
