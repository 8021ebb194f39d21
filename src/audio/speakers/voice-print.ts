// Computes a voice print: a vector that is similar for all speech of one person. The model reads Kaldi's filter-bank
// features.
import type { Model } from '#kit/models/serve-model.ts';
import { createFft } from '../fourier.ts';
import { unit } from './vectors.ts';

export const SAMPLE_RATE = 16_000;
export const MEL_BINS = 80;
const FRAME = 400;
const HOP = 160;
const FFT = 512;
const LOW_HZ = 20;
const PREEMPH = 0.97;
const LOG_FLOOR = 2 ** -23;
const MIN_FRAMES = 10;

const mel = (hertz: number) => 1127 * Math.log(1 + hertz / 700);

function buildFbankKit() {
  const step = (mel(SAMPLE_RATE / 2) - mel(LOW_HZ)) / (MEL_BINS + 1);
  const filters = Array.from({ length: MEL_BINS }, (_, filter) => {
    const centre = mel(LOW_HZ) + (filter + 1) * step;
    return Array.from({ length: FFT / 2 }, (_, bin) => ({
      bin,
      weight: 1 - Math.abs(mel((bin * SAMPLE_RATE) / FFT) - centre) / step,
    })).filter(({ weight }) => weight > 0);
  });
  const povey = (at: number) => (0.5 - 0.5 * Math.cos((2 * Math.PI * at) / (FRAME - 1))) ** 0.85;
  return { filters, window: Float64Array.from({ length: FRAME }, (_, at) => povey(at)), fft: createFft(FFT) };
}
let fbankKit: ReturnType<typeof buildFbankKit> | undefined;

/** Returns the features frame by frame, with the mean of each filter subtracted. */
export function fbankOf(pcm: Float32Array): { data: Float32Array; frames: number } {
  fbankKit ??= buildFbankKit();
  const { filters, window, fft } = fbankKit;
  const frames = Math.max(0, 1 + Math.floor((pcm.length - FRAME) / HOP));
  const data = new Float32Array(frames * MEL_BINS);
  const means = new Float64Array(MEL_BINS);
  const [re, im] = [new Float64Array(FFT), new Float64Array(FFT)];
  for (let frame = 0; frame < frames; frame++) {
    const samples = pcm.subarray(frame * HOP, frame * HOP + FRAME);
    const offset = samples.reduce((sum, sample) => sum + sample, 0) / FRAME;
    re.fill(0);
    im.fill(0);
    for (let at = 0; at < FRAME; at++) {
      re[at] = (samples[at]! - offset - PREEMPH * (samples[Math.max(0, at - 1)]! - offset)) * window[at]!;
    }
    fft(re, im);
    for (const [index, filter] of filters.entries()) {
      const energy = filter.reduce(
        (sum, { bin, weight }) => sum + weight * (re[bin]! ** 2 + im[bin]! ** 2),
        0,
      );
      const feature = Math.log(Math.max(energy, LOG_FLOOR));
      data[frame * MEL_BINS + index] = feature;
      means[index]! += feature / frames;
    }
  }
  for (let at = 0; at < data.length; at++) data[at]! -= means[at % MEL_BINS]!;
  return { data, frames };
}

/** Returns null when the part is too short. */
export type Embed = (pcm: Float32Array) => Promise<number[] | null>;

export const embedderFrom =
  (model: Model): Embed =>
  async (pcm) => {
    const { data, frames } = fbankOf(pcm);
    if (frames < MIN_FRAMES) return null;
    const outputs = await model.run({ [model.inputNames[0]!]: { data, dims: [1, frames, MEL_BINS] } });
    return unit([...outputs[model.outputNames[0]!]!.data]);
  };
