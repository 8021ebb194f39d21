// Converts pixels to a model's input, and its output to a mask and the person's place.
import type { Size } from '#shared/render/render-types.ts';
import type { PersonBox } from '../requests.ts';

const VISIBLE_ABOVE = 8;
const SOLID_FROM = 128;
/** Shares of the picture. A smaller box is only a speck. One that is this wide and solid is the whole picture. */
const MIN_BOX_AREA = 0.005;
const FULL_SIDE = 0.99;
const FULL_FILL = 0.95;

/** Stores each colour in a separate plane, as a value around 0. */
export function prepTensor(rgb: Uint8Array): Float32Array {
  const tensor = new Float32Array(rgb.length);
  const pixels = rgb.length / 3;
  for (let plane = 0; plane < 3; plane++) {
    for (let at = 0; at < pixels; at++) tensor[plane * pixels + at] = rgb[at * 3 + plane]! / 255 - 0.5;
  }
  return tensor;
}

export const outputPeak = (values: Float32Array) => values.reduce((peak, value) => Math.max(peak, value));

/** The model's output, scaled so that it reaches from 0 to 255. */
export function maskFromOutput(values: Float32Array): Uint8Array {
  const low = values.reduce((least, value) => Math.min(least, value));
  const span = outputPeak(values) - low;
  return new Uint8Array(values.length).map((_, at) =>
    span > 0 ? Math.round(((values[at]! - low) / span) * 255) : 0,
  );
}

export function personBox(alpha: Uint8Array, { width, height }: Size): PersonBox | null {
  let [left, right, top, bottom, solid] = [width, -1, -1, -1, 0];
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const value = alpha[y * width + x]!;
      if (value <= VISIBLE_ABOVE) continue;
      if (value >= SOLID_FROM) solid++;
      if (x < left) left = x;
      if (x > right) right = x;
      if (top < 0) top = y;
      bottom = y;
    }
  }
  const box = { x: left, y: top, width: right - left + 1, height: bottom - top + 1 };
  const pixels = width * height;
  if (top < 0 || box.width * box.height < MIN_BOX_AREA * pixels) return null;
  const spansAll = box.width >= FULL_SIDE * width && box.height >= FULL_SIDE * height;
  return spansAll && solid >= FULL_FILL * pixels ? null : box;
}
