import { setImmediate as letOthersRun } from 'node:timers/promises';
import { createFft } from './fourier.ts';

/** Computes the sum of source[n] × camera[n + lag] for every lag. Negative lags are at the end of the array. */
export async function correlation(source: Float64Array, camera: Float64Array): Promise<Float64Array> {
  const size = 2 ** Math.ceil(Math.log2(source.length + camera.length));
  const re = new Float64Array(size);
  const im = new Float64Array(size);
  re.set(source);
  im.set(camera);
  const transform = createFft(re.length);
  transform(re, im);
  await letOthersRun();
  // Both curves are real, so a single transform is enough for both. Each is recovered from a value and its mirror
  // image.
  const productRe = new Float64Array(size);
  const productIm = new Float64Array(size);
  for (let at = 0; at < size; at++) {
    const mirror = (size - at) % size;
    const sourceRe = re[at]! + re[mirror]!;
    const sourceIm = im[at]! - im[mirror]!;
    const cameraRe = im[at]! + im[mirror]!;
    const cameraIm = re[mirror]! - re[at]!;
    productRe[at] = sourceRe * cameraRe + sourceIm * cameraIm;
    productIm[at] = sourceRe * cameraIm - sourceIm * cameraRe;
  }
  transform(productRe, productIm, true);
  return productRe.map((value) => value / size / 4);
}
