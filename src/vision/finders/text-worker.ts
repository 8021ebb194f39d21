// Detects lines of text with a model that marks the centre of each line.
import sharp from 'sharp';
import type { Box } from '#geometry/crop-framing.ts';
import { loadModel, serveModel } from '#kit/models/serve-model.ts';
import type { TextSample } from './text-detector.ts';

const LONG_SIDE = 640;
/** Sides must be multiples of this, because the model halves its input five times. */
const SIDE_STEP = 32;
/** In the order of the model's channels, which is blue, green, red. */
const MEAN = [0.485, 0.456, 0.406];
const DEVIATION = [0.229, 0.224, 0.225];
const MARKED = 0.3;
/** An area with a lower average score is a pattern in the picture and no text. */
const MIN_MEAN_SCORE = 0.6;
const GROWTH = 1.5;
/**
 * The model mistakes a cup or a wheel for one huge letter. Such boxes are almost square and have at least this share of
 * the shorter side.
 */
const OBJECT = { minShare: 0.3, maxRatio: 1.6 };

/** Sets `scores` to zero while reading them. */
function linesOf(scores: Float32Array, width: number, height: number): Box[] {
  const lines: Box[] = [];
  for (let first = 0; first < scores.length; first += 1) {
    if (scores[first]! <= MARKED) continue;
    const cells: number[] = [];
    let [sum, left, right, top, bottom] = [0, width, 0, height, 0];
    const take = (cell: number) => {
      if (!(scores[cell]! > MARKED)) return;
      sum += scores[cell]!;
      scores[cell] = 0;
      cells.push(cell);
    };
    take(first);
    for (const cell of cells) {
      const [x, y] = [cell % width, Math.floor(cell / width)];
      [left, right] = [Math.min(left, x), Math.max(right, x + 1)];
      [top, bottom] = [Math.min(top, y), Math.max(bottom, y + 1)];
      if (x > 0) take(cell - 1);
      if (x < width - 1) take(cell + 1);
      take(cell - width);
      take(cell + width);
    }
    if (sum / cells.length < MIN_MEAN_SCORE) continue;
    const [w, h] = [right - left, bottom - top];
    const margin = (GROWTH * w * h) / (2 * (w + h));
    const [short, long] = [Math.min(w, h) + 2 * margin, Math.max(w, h) + 2 * margin];
    if (short > OBJECT.minShare * Math.min(width, height) && long < OBJECT.maxRatio * short) continue;
    const [x, y] = [Math.max(0, left - margin) / width, Math.max(0, top - margin) / height];
    lines.push({
      x,
      y,
      w: Math.min(1, (right + margin) / width) - x,
      h: Math.min(1, (bottom + margin) / height) - y,
    });
  }
  return lines;
}

async function tensorOf(picture: Uint8Array) {
  const image = sharp(picture);
  const stored = await image.metadata();
  const scale = LONG_SIDE / Math.max(stored.width, stored.height) / SIDE_STEP;
  const sideOf = (side: number) => Math.max(1, Math.round(side * scale)) * SIDE_STEP;
  const [width, height] = [sideOf(stored.width), sideOf(stored.height)];
  const rgb = await image
    .resize(width, height, { fit: 'fill' })
    .removeAlpha()
    .toColourspace('srgb')
    .raw()
    .toBuffer();
  const count = width * height;
  const data = new Float32Array(3 * count);
  for (let channel = 0; channel < 3; channel += 1)
    for (let at = 0; at < count; at += 1)
      data[channel * count + at] = (rgb[3 * at + 2 - channel]! / 255 - MEAN[channel]!) / DEVIATION[channel]!;
  return { data, dims: [1, 3, height, width], width, height };
}

const calls = {
  async detect({
    modelPath,
    jpegs,
  }: {
    modelPath: string;
    jpegs: readonly Uint8Array[];
  }): Promise<TextSample[]> {
    const model = await loadModel(modelPath);
    const samples: TextSample[] = [];
    for (const jpeg of jpegs) {
      const x = await tensorOf(jpeg).catch(() => null);
      const scores = x && (await model.run({ x }))[model.outputNames[0]!]!.data;
      samples.push(scores ? { boxes: linesOf(scores, x.width, x.height) } : { boxes: [], unread: true });
    }
    return samples;
  },
};

export type TextCalls = typeof calls;

serveModel(calls);
