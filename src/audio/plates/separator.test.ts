import { expect, test } from 'vitest';
import { createSeparator, SAMPLE_RATE } from './separator.ts';

const CHUNK = 524_288;
const tone = (hertz: number, at: number) => 0.3 * Math.sin((2 * Math.PI * hertz * at) / SAMPLE_RATE);

/** Uses a mask of 1, and passes the samples in parts of an odd length. */
async function separated(stereo: Float32Array) {
  const pieces: Uint8Array[] = [];
  const separator = createSeparator({
    runModels: async ({ length }) => ({
      vocals: new Float32Array(length).fill(1),
      accompaniment: new Float32Array(length),
    }),
    onOutput: (pcm) => pieces.push(new Uint8Array(pcm.buffer)),
  });
  // The odd length splits stereo pairs between two calls, so the separator must carry the left
  // value over.
  for (let at = 0; at < stereo.length; at += 100_001) await separator.push(stereo.subarray(at, at + 100_001));
  return {
    ...(await separator.finish()),
    pcm: new Float32Array(new Uint8Array(Buffer.concat(pieces)).buffer),
  };
}

test('gives back each channel below 11 kHz and nothing above, also across chunk borders', async () => {
  const length = 2 * CHUNK + 3000;
  const wanted = Float32Array.from({ length: 2 * length }, (_, at) =>
    at % 2 ? tone(10_500, at >> 1) : tone(220, at >> 1) + tone(3111, at >> 1),
  );
  const { pcm, samples } = await separated(wanted.map((value, at) => value + tone(15_000, at >> 1)));
  expect([samples, pcm.length]).toEqual([length, wanted.length]);
  let worst = 0;
  // The clicks at the beginning and end of the tones are skipped, because they contain frequencies above 11 kHz.
  for (let at = 2 * 4096; at < wanted.length - 2 * 4096; at++)
    worst = Math.max(worst, Math.abs(pcm[at]! - wanted[at]!));
  // -60 dB means that no value is off by more than a thousandth of the tone's amplitude, or
  // 0.0003.
  expect(20 * Math.log10(worst / 0.3)).toBeLessThan(-60);
});

// A single value is no pair and gives nothing, while 201 values give 200.
test.each([0, 1, 201])(
  'a stream of %i values keeps its whole pairs, and silence stays silence',
  async (count) => {
    expect((await separated(new Float32Array(count))).pcm).toEqual(new Float32Array(count - (count % 2)));
  },
);
