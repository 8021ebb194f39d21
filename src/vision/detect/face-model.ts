// Prepares the input of the face model (YuNet) and reads its output.
import type { Box } from '#geometry/crop-framing.ts';
import type { Tensor } from '#kit/models/serve-model.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { Pixels } from './face-boxes.ts';
import type { FaceBox } from './face-sample.ts';

/** Small faces on a distant stage score 0.6 to 0.8. */
const MODEL_SCORE_MIN = 0.6;
const MODEL_NMS_IOU = 0.3;
const STRIDES = [8, 16, 32];

export type ModelSearch = 'fast' | 'careful' | 'crowd';

/**
 * Returns the size at which the model sees a frame. Near faces score badly when they are too large, distant ones when
 * they are too small.
 */
export function inputSize({ width, height }: Size, search: ModelSearch): Size {
  const scale =
    search === 'crowd' ? 1280 / width : (search === 'fast' ? 640 : 1280) / Math.max(width, height);
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
}

const ceil32 = (side: number) => 32 * Math.ceil(side / 32);

/**
 * Converts pixels to planes of blue, green and red from 0 to 255, padded with zeros at the right and bottom. The memory
 * of a `spent` input is reused if it fits, because new memory for every frame can cost more time than the model.
 */
export function toInput({ data: pixels, width, height }: Pixels, spent?: Tensor): Tensor {
  const [across, down] = [ceil32(width), ceil32(height)];
  const plane = across * down;
  const data = spent?.data.length === 3 * plane ? spent.data.fill(0) : new Float32Array(3 * plane);
  for (let y = 0, from = 0; y < height; y++) {
    for (let to = y * across; to < y * across + width; to++, from += 4) {
      data[to] = pixels[from + 2]!;
      data[plane + to] = pixels[from + 1]!;
      data[2 * plane + to] = pixels[from]!;
    }
  }
  return { data, dims: [1, 3, down, across] };
}

/** Pixels of the model's input. */
type Candidate = Box & { score: number };

function candidatesOf(outputs: Record<string, Pick<Tensor, 'data'>>, { width, height }: Size): Candidate[] {
  const candidates: Candidate[] = [];
  for (const stride of STRIDES) {
    const [kinds, objects, boxes] = ['cls', 'obj', 'bbox'].map((name) => outputs[`${name}_${stride}`]?.data);
    if (!kinds || !objects || !boxes) continue;
    const columns = ceil32(width) / stride;
    const cells = Math.min(
      (columns * ceil32(height)) / stride,
      kinds.length,
      objects.length,
      boxes.length >> 2,
    );
    for (let cell = 0; cell < cells; cell++) {
      const score = Math.sqrt(clamp(kinds[cell]!, 0, 1) * clamp(objects[cell]!, 0, 1));
      if (!(score >= MODEL_SCORE_MIN)) continue;
      const [dx = 0, dy = 0, logW = 0, logH = 0] = boxes.subarray(4 * cell, 4 * cell + 4);
      const [w, h] = [Math.exp(logW) * stride, Math.exp(logH) * stride];
      const [cx, cy] = [((cell % columns) + dx) * stride, (Math.floor(cell / columns) + dy) * stride];
      if (w * h > 0 && Number.isFinite(w * h)) candidates.push({ x: cx - w / 2, y: cy - h / 2, w, h, score });
    }
  }
  return candidates;
}

function sharedPart(one: Box, other: Box): Box {
  const [x, y] = [Math.max(one.x, other.x), Math.max(one.y, other.y)];
  const w = Math.max(0, Math.min(one.x + one.w, other.x + other.w) - x);
  const h = Math.max(0, Math.min(one.y + one.h, other.y + other.h) - y);
  return { x, y, w, h };
}

const area = ({ w, h }: Box) => w * h;

function overlap(one: Box, other: Box): number {
  const shared = area(sharedPart(one, other));
  return shared / (area(one) + area(other) - shared);
}

/** Returns the best faces first. `size` is that of the scaled frame without its padding. */
export function facesIn(outputs: Record<string, Pick<Tensor, 'data'>>, size: Size, most: number): FaceBox[] {
  const kept: Candidate[] = [];
  for (const candidate of candidatesOf(outputs, size).sort((one, other) => other.score - one.score)) {
    if (kept.length < most && kept.every((better) => overlap(better, candidate) <= MODEL_NMS_IOU))
      kept.push(candidate);
  }
  const across = (pixels: number) => roundTo(pixels / size.width, 4);
  const down = (pixels: number) => roundTo(pixels / size.height, 4);
  return kept.flatMap((box) => {
    const { x, y, w, h } = sharedPart(box, { x: 0, y: 0, w: size.width, h: size.height });
    return w * h > 0
      ? { x: across(x), y: down(y), w: across(w), h: down(h), score: roundTo(box.score, 4) }
      : [];
  });
}
