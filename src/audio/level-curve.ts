/**
 * Measures the loudness of a sound every 1/30 s: the root mean square of each block of samples, scaled from -50 dB (0)
 * to -10 dB (1).
 */
export const LEVEL_STEP_SECONDS = 1 / 30;
export const LEVEL_SAMPLE_RATE = 48000;
const BLOCK_SAMPLES = 1600;

export interface AudioLevels {
  step: number;
  levels: number[];
}

/** Converts the mean square of samples, which range from -1 to 1, to a loudness from 0 (-50 dB) to 1 (-10 dB). */
function levelOf(power: number): number {
  const decibels = 10 * Math.log10(power);
  return Math.round(Math.min(1, Math.max(0, (decibels + 50) / 40)) * 100) / 100;
}

/** Measures samples from -1 to 1, which the page has decoded itself. */
export function levelsOfSamples(samples: Float32Array, sampleRate: number): AudioLevels {
  const size = Math.round(sampleRate * LEVEL_STEP_SECONDS);
  const levels: number[] = [];
  for (let from = 0; from < samples.length; from += size) {
    const block = samples.subarray(from, from + size);
    levels.push(levelOf(block.reduce((sum, sample) => sum + sample * sample, 0) / block.length));
  }
  return { step: LEVEL_STEP_SECONDS, levels };
}

/** Returns the root mean square for a level, or 0 when it is too quiet to be measured. */
export function amplitudeOf(level: number): number {
  return level > 0 ? 10 ** ((level * 40 - 50) / 20) : 0;
}

/** Accepts 16-bit mono sound in chunks of any length, because an hour of it doesn't fit into memory. */
export function createLevelMeter() {
  const levels: number[] = [];
  let squares = 0;
  let count = 0;
  let half: Buffer | null = null;

  const endBlock = () => {
    levels.push(levelOf(squares / count / 2 ** 30));
    squares = 0;
    count = 0;
  };

  return {
    add(chunk: Buffer) {
      const bytes = half ? Buffer.concat([half, chunk]) : chunk;
      half = bytes.length % 2 === 1 ? bytes.subarray(-1) : null;
      // A typed array is used, because reading with the buffer's own methods takes ten times as long.
      const aligned = bytes.byteOffset % 2 === 0 ? bytes : new Uint8Array(bytes);
      const samples = new Int16Array(aligned.buffer, aligned.byteOffset, bytes.length >> 1);
      for (let from = 0; from < samples.length; ) {
        const to = Math.min(samples.length, from + BLOCK_SAMPLES - count);
        for (let at = from; at < to; at++) squares += samples[at]! * samples[at]!;
        count += to - from;
        from = to;
        if (count === BLOCK_SAMPLES) endBlock();
      }
    },
    /** Returns the curve, including an incomplete last block. */
    end(): number[] {
      if (count > 0) endBlock();
      return levels;
    },
  };
}
