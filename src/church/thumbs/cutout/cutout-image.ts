// Cuts a person out of a picture. The result is a PNG of the same size with the person as its alpha. Runs only in the
// worker.
import { basename, dirname, join } from 'node:path';
import { replaceThrough } from '#kit/atomic-file.ts';
import type { Model } from '#kit/models/serve-model.ts';
import { captureProcessOutput } from '#kit/process/run-process.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { PersonBox } from '../requests.ts';
import type { CutoutRecipe } from './cutout-models.ts';
import { inputDims, maskFromOutput, outputPeak, personBox, prepTensor, secondPassBox } from './mask-steps.ts';
import { refineMask } from './refine-mask.ts';

/**
 * The model's output is scaled up to 255 even when there is no person. With a raw maximum below this value, there is
 * none.
 */
const MINMAX_MIN_PEAK = 0.5;

export interface CutoutJob extends Size {
  ffmpegPath: string;
  inPath: string;
  outPath: string;
  modelPath: string;
  model: CutoutRecipe;
}

const tmpPngPath = (out: string) => join(dirname(out), `.${basename(out, '.png')}.${process.pid}.tmp.png`);

const raw = (format: string) => ['-f', 'rawvideo', '-pix_fmt', format];
const rawInput = (format: string, { width, height }: Size) => [
  ...raw(format),
  ...['-s', `${width}x${height}`, '-i', '-'],
];
const scale = ({ width, height }: Size, flags: string) => ['-vf', `scale=${width}:${height}:flags=${flags}`];

/** Throws when data is missing, so that an incomplete picture isn't treated as one without a person. */
function expectRgb(bytes: Buffer, { width, height }: Size): Buffer {
  if (bytes.length === width * height * 3) return bytes;
  throw new Error(`그림을 풀지 못했어요: ${bytes.length} 바이트(바라는 값 ${width}×${height}×3)`);
}

function withAlpha(rgb: Uint8Array, alpha: Uint8Array): Uint8Array {
  const rgba = new Uint8Array(alpha.length * 4);
  for (let at = 0; at < alpha.length; at++) {
    for (let colour = 0; colour < 3; colour++) rgba[at * 4 + colour] = rgb[at * 3 + colour]!;
    rgba[at * 4 + 3] = alpha[at]!;
  }
  return rgba;
}

/** Writes no file when the picture has no person. */
export async function cutoutImage(session: Model, job: CutoutJob): Promise<{ box: PersonBox | null }> {
  const { model, width, height } = job;
  const ffmpegRun = (args: string[], input?: Uint8Array) =>
    captureProcessOutput(job.ffmpegPath, ['-v', 'error', ...args], { input });
  const decode = async (size: Size) =>
    expectRgb(
      await ffmpegRun(['-i', job.inPath, ...scale(size, 'bilinear'), '-frames:v', '1', ...raw('rgb24'), '-']),
      size,
    );

  /** Returns the mask in the size `shown`. */
  async function runModel(rgb: Uint8Array, size: Size, shown: Size) {
    const input = { data: prepTensor(rgb, model), dims: [1, 3, size.height, size.width] };
    const { data, dims } = (await session.run({ [session.inputNames[0]!]: input }))[session.outputNames[0]!]!;
    const maskSize = { width: dims.at(-1)!, height: dims.at(-2)! };
    const alpha = await ffmpegRun(
      [...rawInput('gray', maskSize), ...scale(shown, 'bicubic'), ...raw('gray'), '-'],
      maskFromOutput(data, model.output),
    );
    return { alpha, isSure: model.output !== 'minmax' || outputPeak(data) >= MINMAX_MIN_PEAK };
  }

  const modelSize = inputDims(model, job);
  const [rgb, small] = await Promise.all([decode(job), decode(modelSize)]);
  const { alpha, isSure } = await runModel(small, modelSize, job);
  const firstBox = isSure ? personBox(alpha, job) : null;
  if (!firstBox) return { box: null };

  if (model.twoPass) {
    const crop = secondPassBox(firstBox, job);
    const starts = Array.from({ length: crop.height }, (_, row) => (crop.y + row) * width + crop.x);
    const cropSize = inputDims(model, crop);
    const resized = await ffmpegRun(
      [...rawInput('rgb24', crop), ...scale(cropSize, 'bilinear'), ...raw('rgb24'), '-'],
      Buffer.concat(starts.map((start) => rgb.subarray(start * 3, (start + crop.width) * 3))),
    );
    const finer = (await runModel(expectRgb(resized, cropSize), cropSize, crop)).alpha;
    for (const [row, start] of starts.entries())
      finer.copy(alpha, start, row * crop.width, (row + 1) * crop.width);
  }

  const refined = refineMask(alpha, width, height);
  const box = personBox(refined, job);
  if (box) {
    await replaceThrough(job.outPath, tmpPngPath(job.outPath), (out) =>
      ffmpegRun(['-y', ...rawInput('rgba', job), '-frames:v', '1', out], withAlpha(rgb, refined)),
    );
  }
  return { box };
}
