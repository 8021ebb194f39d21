import type { WaveformPart } from './media-timeline.ts';

export const WAVEFORM_SAMPLE_RATE = 8000;
export const WAVEFORM_BIN_SECONDS = 0.05;
const SAMPLE_BYTES = 4;
const BIN_SAMPLES = 400;
/** Of a part that isn't prepared yet; silence is 0. */
const NO_PEAK = -1;

export const binsOf = (seconds: number) => Math.ceil(seconds / WAVEFORM_BIN_SECONDS);
export const unmeasuredPeaks = (seconds: number) => new Array<number>(binsOf(seconds)).fill(NO_PEAK);

/** Writes the peaks of a window into those of the whole source. */
export function layPeaks(whole: number[], { startSeconds, endSeconds, peaks }: WaveformPart): void {
  const firstBin = Math.round(startSeconds / WAVEFORM_BIN_SECONDS);
  // The sound may run on a little, into the next window or past the end.
  const bins = Math.min(binsOf(endSeconds - startSeconds), whole.length - firstBin, peaks.length);
  for (let bin = 0; bin < bins; bin++) whole[firstBin + bin] = peaks[bin]!;
}

/**
 * Folds sound (mono, 32-bit floats) into the peak of each bin, in chunks of any length: an hour of samples is over a
 * hundred megabytes.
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
      // A copy of its own also begins where a row of floats may begin.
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

    /** The peaks, the largest of them as 1; a last bin that isn't full counts too. */
    end(): number[] {
      if (count > 0) endBin();
      const largest = peaks.reduce((max, each) => Math.max(max, each), 0);
      return largest > 0 ? peaks.map((each) => each / largest) : peaks;
    },
  };
}
