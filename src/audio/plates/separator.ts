// Extracts the voice from a stream of stereo samples. Two models estimate how much of each frequency is voice and how
// much is accompaniment. The result is used as a soft mask. Only one chunk is in memory at a time.
import type { Model } from '#kit/models/serve-model.ts';
import { createFft } from '../fourier.ts';

export const SAMPLE_RATE = 44_100;
const N_FFT = 4096;
const HOP = 1024;
/** The models don't process higher frequencies, so these are removed. */
export const BINS = 1024;
export const FRAMES = 512;
const CHUNK = FRAMES * HOP;
/** Number of samples by which a chunk's last window extends into the next chunk. */
const TAIL = N_FFT - HOP;
const EPSILON = 1e-10;
const NORM_FLOOR = 1e-3;
/** Position of the right channel in a model's input and output. */
const RIGHT = FRAMES * BINS;

/** The input holds magnitudes by channel, frame and frequency. The estimates have the same order. */
type RunModels = (input: Float32Array) => Promise<Record<'vocals' | 'accompaniment', Float32Array>>;

export const createModelRunner =
  (vocalsModel: Model, accompanimentModel: Model): RunModels =>
  async (data) => {
    const x = { data, dims: [2, 1, FRAMES, BINS] };
    const [vocals, accompaniment] = await Promise.all([
      vocalsModel.run({ x }),
      accompanimentModel.run({ x }),
    ]);
    return { vocals: vocals.y!.data, accompaniment: accompaniment.y!.data };
  };

const periodicHann = (length: number) =>
  Float64Array.from({ length }, (_, at) => 0.5 - 0.5 * Math.cos((2 * Math.PI * at) / length));

interface SeparatorOptions {
  runModels: RunModels;
  /** Its result is awaited, so that a slow receiver slows down the separator. */
  onOutput(pcm: Float32Array): unknown;
}

/**
 * For one stream of interleaved samples. Each `push` must be awaited before the next, and `finish` must be called once.
 */
export function createSeparator({ runModels, onOutput }: SeparatorOptions) {
  const fft = createFft(N_FFT);
  const window = periodicHann(N_FFT);
  // Both channels are real, so one transform is enough: the left one is its real part and the right one its imaginary
  // part.
  const re = new Float64Array(N_FFT);
  const im = new Float64Array(N_FFT);
  const spectrumRe = new Float32Array(2 * RIGHT);
  const spectrumIm = new Float32Array(2 * RIGHT);
  const magnitudes = new Float32Array(2 * RIGHT);
  // These three arrays begin with the chunk. The first two are interleaved.
  const input = new Float32Array(2 * (CHUNK + TAIL));
  const sums = new Float64Array(input.length);
  const weights = new Float64Array(CHUNK + TAIL);
  let held = 0;
  let emitted = 0;

  function keepBin(at: number, real: number, imaginary: number): void {
    spectrumRe[at] = real;
    spectrumIm[at] = imaginary;
    magnitudes[at] = Math.sqrt(real * real + imaginary * imaginary);
  }

  function analyse(frame: number): void {
    for (let at = 0, from = 2 * frame * HOP; at < N_FFT; at++, from += 2) {
      re[at] = input[from]! * window[at]!;
      im[at] = input[from + 1]! * window[at]!;
    }
    fft(re, im);
    for (let bin = 0, at = frame * BINS; bin < BINS; bin++, at++) {
      const mirror = (N_FFT - bin) % N_FFT;
      keepBin(at, (re[bin]! + re[mirror]!) / 2, (im[bin]! - im[mirror]!) / 2);
      keepBin(RIGHT + at, (im[bin]! + im[mirror]!) / 2, (re[mirror]! - re[bin]!) / 2);
    }
  }

  function synthesise(frame: number, vocals: Float32Array, accompaniment: Float32Array): void {
    re.fill(0);
    im.fill(0);
    for (let bin = 0, left = frame * BINS; bin < BINS; bin++, left++) {
      const right = RIGHT + left;
      const leftMask = maskOf(vocals[left]!, accompaniment[left]!);
      const rightMask = maskOf(vocals[right]!, accompaniment[right]!);
      const leftRe = spectrumRe[left]! * leftMask;
      const leftIm = spectrumIm[left]! * leftMask;
      const rightRe = spectrumRe[right]! * rightMask;
      const rightIm = spectrumIm[right]! * rightMask;
      const mirror = (N_FFT - bin) % N_FFT;
      re[bin] = leftRe - rightIm;
      im[bin] = leftIm + rightRe;
      re[mirror] = leftRe + rightIm;
      im[mirror] = rightRe - leftIm;
    }
    fft(re, im, true);
    for (let at = 0, to = frame * HOP; at < N_FFT; at++, to++) {
      const weight = window[at]!;
      sums[2 * to]! += (re[at]! / N_FFT) * weight;
      sums[2 * to + 1]! += (im[at]! / N_FFT) * weight;
      weights[to]! += weight * weight;
    }
  }

  /** Outputs the samples that no later frame changes, and continues with the next chunk. */
  async function processChunk(): Promise<void> {
    const samples = Math.min(CHUNK, held >> 1);
    const frames = Math.ceil(samples / HOP);
    input.fill(0, held - (held % 2));
    magnitudes.fill(0);
    for (let frame = 0; frame < frames; frame++) analyse(frame);
    const { vocals, accompaniment } = await runModels(magnitudes);
    for (let frame = 0; frame < frames; frame++) synthesise(frame, vocals, accompaniment);

    const pcm = new Float32Array(2 * samples);
    for (let at = 0; at < pcm.length; at++) pcm[at] = sums[at]! / Math.max(weights[at >> 1]!, NORM_FLOOR);
    input.copyWithin(0, 2 * CHUNK);
    sums.copyWithin(0, 2 * CHUNK).fill(0, 2 * TAIL);
    weights.copyWithin(0, CHUNK).fill(0, TAIL);
    held -= 2 * samples;
    emitted += samples;
    await onOutput(pcm);
  }

  return {
    /** Accepts any length, including odd ones. */
    async push(stereo: Float32Array): Promise<void> {
      for (let from = 0; from < stereo.length; ) {
        const piece = stereo.subarray(from, from + input.length - held);
        input.set(piece, held);
        held += piece.length;
        from += piece.length;
        if (held === input.length) await processChunk();
      }
    },
    async finish(): Promise<{ samples: number }> {
      while (held > 1) await processChunk();
      return { samples: emitted };
    },
  };
}

const maskOf = (voice: number, rest: number) =>
  (voice * voice + EPSILON / 2) / (voice * voice + rest * rest + EPSILON);
