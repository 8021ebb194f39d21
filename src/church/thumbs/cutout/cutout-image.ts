// Cuts a person out of a picture. The result is a PNG of the same size with the person as its alpha. Runs only in the
// worker.
import { basename, dirname, join } from 'node:path';
import { replaceThrough } from '#kit/atomic-file.ts';
import type { Model } from '#kit/models/serve-model.ts';
import { captureProcessOutput } from '#kit/process/run-process.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { PersonBox } from '../requests.ts';
import { maskFromOutput, outputPeak, personBox, prepTensor } from './mask-steps.ts';
import { refineMask } from './refine-mask.ts';

/**
 * The model's output is scaled up to 255 even when there is no person. With a raw maximum below this value, there is
 * none.
 */
const MIN_PEAK = 0.5;
/** The model takes a square, into which the picture is squeezed. */
const MODEL_SIZE: Size = { width: 1024, height: 1024 };

export interface CutoutJob extends Size {
  ffmpegPath: string;
  inPath: string;
  outPath: string;
  modelPath: string;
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
  const ffmpegRun = (args: string[], input?: Uint8Array) =>
    captureProcessOutput(job.ffmpegPath, ['-v', 'error', ...args], { input });
  const decode = async (size: Size) =>
    expectRgb(
      await ffmpegRun(['-i', job.inPath, ...scale(size, 'bilinear'), '-frames:v', '1', ...raw('rgb24'), '-']),
      size,
    );

  const [rgb, small] = await Promise.all([decode(job), decode(MODEL_SIZE)]);
  const input = { data: prepTensor(small), dims: [1, 3, MODEL_SIZE.height, MODEL_SIZE.width] };
  const { data, dims } = (await session.run({ [session.inputNames[0]!]: input }))[session.outputNames[0]!]!;
  if (outputPeak(data) < MIN_PEAK) return { box: null };
  const maskSize = { width: dims.at(-1)!, height: dims.at(-2)! };
  const alpha = await ffmpegRun(
    [...rawInput('gray', maskSize), ...scale(job, 'bicubic'), ...raw('gray'), '-'],
    maskFromOutput(data),
  );
  if (!personBox(alpha, job)) return { box: null };

  const refined = refineMask(alpha, job.width, job.height);
  const box = personBox(refined, job);
  if (box) {
    await replaceThrough(job.outPath, tmpPngPath(job.outPath), (out) =>
      ffmpegRun(['-y', ...rawInput('rgba', job), '-frames:v', '1', out], withAlpha(rgb, refined)),
    );
  }
  return { box };
}
