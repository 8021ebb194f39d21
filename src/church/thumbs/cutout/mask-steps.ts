// Converts pixels to a model's input, and its output to a mask and the person's place.
import { clamp } from '#shared/numbers.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { PersonBox } from '../requests.ts';
import type { CutoutRecipe } from './cutout-models.ts';

const VISIBLE_ABOVE = 8;
const SOLID_FROM = 128;
/** Shares of the picture. A smaller box is only a speck. One that is this wide and solid is the whole picture. */
const MIN_BOX_AREA = 0.005;
const FULL_SIDE = 0.99;
const FULL_FILL = 0.95;
const CROP_MARGIN = 0.12;

/** With one pass, the picture is squeezed into a square. With two passes, it keeps its shape. */
export function inputDims({ inputSize, twoPass }: CutoutRecipe, { width, height }: Size): Size {
  if (!twoPass) return { width: inputSize, height: inputSize };
  const scale = inputSize / Math.min(width, height);
  const side = (pixels: number) => 32 * Math.max(1, Math.round((pixels * scale) / 32));
  return { width: side(width), height: side(height) };
}

/** Stores each colour in a separate plane. */
export function prepTensor(rgb: Uint8Array, { mean, std }: CutoutRecipe): Float32Array {
  const tensor = new Float32Array(rgb.length);
  const pixels = rgb.length / 3;
  for (const plane of [0, 1, 2] as const) {
    for (let at = 0; at < pixels; at++) {
      tensor[plane * pixels + at] = (rgb[at * 3 + plane]! / 255 - mean[plane]) / std[plane];
    }
  }
  return tensor;
}

export const outputPeak = (values: Float32Array) => values.reduce((peak, value) => Math.max(peak, value));

export function maskFromOutput(values: Float32Array, output: CutoutRecipe['output']): Uint8Array {
  const low = values.reduce((least, value) => Math.min(least, value));
  const span = outputPeak(values) - low;
  const shareOf = {
    sigmoid: (value: number) => 1 / (1 + Math.exp(-value)),
    minmax: (value: number) => (span > 0 ? (value - low) / span : 0),
    matte: (value: number) => clamp(value, 0, 1),
  }[output];
  return new Uint8Array(values.length).map((_, at) => Math.round(shareOf(values[at]!) * 255));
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

export function secondPassBox(box: PersonBox, picture: Size): PersonBox {
  const [mx, my] = [Math.round(box.width * CROP_MARGIN), Math.round(box.height * CROP_MARGIN)];
  const [x, y] = [Math.max(0, box.x - mx), Math.max(0, box.y - my)];
  return {
    x,
    y,
    width: Math.min(picture.width, box.x + box.width + mx) - x,
    height: Math.min(picture.height, box.y + box.height + my) - y,
  };
}
