/*
 * Compares the features from `fbankOf` with stored reference values.
 */
import { expect, test } from 'vitest';
import reference from '../testing/fbank-reference.json';
import { fbankOf } from './voice-print.ts';

const numbersOf = (base64: string) => new Int16Array(new Uint8Array(Buffer.from(base64, 'base64')).buffer);

test('the features of speech are those of another implementation', () => {
  // Scales 16-bit samples to between -1 and 1.
  const { data } = fbankOf(Float32Array.from(numbersOf(reference.pcm16), (sample) => sample / 32_768));
  // The reference holds thousandths, and deviations below 0.005 pass.
  expect([...data]).toEqual(
    [...numbersOf(reference.thousandths16)].map((value) => expect.closeTo(value / 1000, 2)),
  );
});
