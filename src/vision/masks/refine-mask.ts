/**
 * The segmenter follows a person only coarsely. Here the mask's edge is pulled onto the edges of the picture, hardened
 * and calmed over time. Masks of different machines must agree byte for byte, so every sum keeps its order and only the
 * four basic operations are used. Any change of the result needs a new `MASK_VERSION`.
 */

const REFINE = { radius: 6, eps: 0.001, low: 38, high: 217 } as const;
/** Fewer levels keep the PNGs of a busy scene small; the eye doesn't see it. */
const MASK_LEVEL_STEP = 8;

const clampLevel = (level: number) => {
  const { low, high } = REFINE;
  if (level <= low) return 0;
  return level >= high ? 255 : Math.floor(((level - low) * 510 + (high - low)) / (2 * (high - low)));
};
const CLAMPED = Uint8Array.from({ length: 256 }, (_, level) => clampLevel(level));
const STEPPED = Uint8Array.from({ length: 256 }, (_, level) =>
  Math.min(255, Math.floor((level + MASK_LEVEL_STEP / 2) / MASK_LEVEL_STEP) * MASK_LEVEL_STEP),
);

/** Replaces each value by the mean of its box. `table` takes the summed areas; its first row and column stay 0. */
function boxMean(values: Float64Array, width: number, height: number, table: Float64Array): void {
  const { radius } = REFINE;
  const stride = width + 1;
  for (let y = 0, at = 0; y < height; y += 1) {
    let sum = 0;
    for (let above = y * stride + 1, end = above + width; above < end; above += 1, at += 1) {
      sum += values[at]!;
      table[above + stride] = table[above]! + sum;
    }
  }
  for (let y = 0, at = 0; y < height; y += 1) {
    const y0 = Math.max(0, y - radius);
    const y1 = Math.min(height, y + radius + 1);
    const top = y0 * stride;
    const bottom = y1 * stride;
    for (let x = 0; x < width; x += 1, at += 1) {
      const x0 = x > radius ? x - radius : 0;
      const x1 = x + radius < width ? x + radius + 1 : width;
      const sum = table[bottom + x1]! - table[bottom + x0]! - table[top + x1]! + table[top + x0]!;
      values[at] = sum / ((x1 - x0) * (y1 - y0));
    }
  }
}

/** The guided filter of He, Sun and Tang, steered by the frame's brightness, and then the level clamp. */
function createGuidedRefine(width: number, height: number) {
  const count = width * height;
  const table = new Float64Array((width + 1) * (height + 1));
  const luma = new Float32Array(count);
  const plane = () => new Float64Array(count);
  const [meanI, meanP, meanII, meanIP] = [plane(), plane(), plane(), plane()];
  // The slope and the offset take the places of values that are spent.
  const [slope, offset] = [meanII, meanIP];

  return (rgba: Uint8Array, raw: Uint8Array): Uint8Array => {
    for (let at = 0; at < count; at += 1) {
      luma[at] = (299 * rgba[4 * at]! + 587 * rgba[4 * at + 1]! + 114 * rgba[4 * at + 2]!) / 255_000;
      const guide = luma[at]!;
      const person = raw[at]! / 255;
      meanI[at] = guide;
      meanP[at] = person;
      meanII[at] = guide * guide;
      meanIP[at] = guide * person;
    }
    for (const values of [meanI, meanP, meanII, meanIP]) boxMean(values, width, height, table);
    for (let at = 0; at < count; at += 1) {
      const guide = meanI[at]!;
      const person = meanP[at]!;
      const a = (meanIP[at]! - guide * person) / (meanII[at]! - guide * guide + REFINE.eps);
      slope[at] = a;
      offset[at] = person - a * guide;
    }
    for (const values of [slope, offset]) boxMean(values, width, height, table);
    const refined = new Uint8Array(count);
    for (let at = 0; at < count; at += 1) {
      const level = (slope[at]! * luma[at]! + offset[at]!) * 255;
      refined[at] = CLAMPED[level <= 0 ? 0 : level >= 255 ? 255 : Math.round(level)]!;
    }
    return refined;
  };
}

/** Weighs a mask twice as much as each neighbour that it has, and steps the result. */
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

/** Is one frame late: `push` gives the mask of the frame before, and `finish` the last one. */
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
