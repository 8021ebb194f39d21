import type { WaveformPart } from './media-timeline.ts';

export const WAVEFORM_SAMPLE_RATE = 8000;
export const WAVEFORM_BIN_SECONDS = 0.05;
const SAMPLE_BYTES = 4;
const BIN_SAMPLES = 400;
/** Marks parts that aren't prepared yet. Silence is 0. */
const NO_PEAK = -1;

export const binsOf = (seconds: number) => Math.ceil(seconds / WAVEFORM_BIN_SECONDS);
export const unmeasuredPeaks = (seconds: number) => new Array<number>(binsOf(seconds)).fill(NO_PEAK);

/** Copies the peaks of a window into those of the whole source. */
export function layPeaks(whole: number[], { startSeconds, endSeconds, peaks }: WaveformPart): void {
  const firstBin = Math.round(startSeconds / WAVEFORM_BIN_SECONDS);
  // The sound may run slightly past the window or the end of the source.
  const bins = Math.min(binsOf(endSeconds - startSeconds), whole.length - firstBin, peaks.length);
  for (let bin = 0; bin < bins; bin++) whole[firstBin + bin] = peaks[bin]!;
}

/**
 * Reduces sound (mono, 32-bit floats) to the peak of each bin. It takes chunks of any length, because an hour of
 * samples is over 100 MB.
 */
export function createPeakMeter() {
  const peaks: number[] = [];
  let peak = 0;
  let count = 0;
  let rest: Uint8Array = new Uint8Array();

  const endBin = () => {
    peaks.push(peak);
    peak = 0;
    count = 0;
  };

  return {
    add(chunk: Uint8Array) {
      // The data is copied, so that it starts at an address that a Float32Array accepts.
      const bytes = new Uint8Array(rest.length + chunk.length);
      bytes.set(rest);
      bytes.set(chunk, rest.length);
      const samples = new Float32Array(bytes.buffer, 0, Math.floor(bytes.length / SAMPLE_BYTES));
      rest = bytes.subarray(samples.byteLength);
      for (const sample of samples) {
        const level = Math.abs(sample);
        if (level > peak) peak = level;
        count += 1;
        if (count === BIN_SAMPLES) endBin();
      }
    },

    /** Returns the peaks, scaled so that the largest is 1. An incomplete last bin counts too. */
    end(): number[] {
      if (count > 0) endBin();
      const largest = peaks.reduce((max, each) => Math.max(max, each), 0);
      return largest > 0 ? peaks.map((each) => each / largest) : peaks;
    },
  };
}
