/**
 * Applies the discrete Fourier transform to complex values in place. The inverse isn't divided by the number of values.
 */
type Fft = (re: Float64Array, im: Float64Array, inverse?: boolean) => void;

/** The length must be a power of two. The tables are computed once, so the result should be reused for all frames. */
export function createFft(size: number): Fft {
  const mirrors = new Uint32Array(size);
  for (let at = 1; at < size; at++) mirrors[at] = (mirrors[at >> 1]! >> 1) | (at & 1 ? size >> 1 : 0);
  const turn = (-2 * Math.PI) / size;
  const cos = Float64Array.from({ length: size >> 1 }, (_, step) => Math.cos(turn * step));
  const sin = Float64Array.from({ length: size >> 1 }, (_, step) => Math.sin(turn * step));

  function forward(re: Float64Array, im: Float64Array) {
    for (let at = 1; at < size; at++) {
      const mirror = mirrors[at]!;
      if (at >= mirror) continue;
      const [oneRe, oneIm] = [re[at]!, im[at]!];
      re[at] = re[mirror]!;
      im[at] = im[mirror]!;
      re[mirror] = oneRe;
      im[mirror] = oneIm;
    }
    for (let half = 1, step = size >> 1; half < size; half *= 2, step >>= 1) {
      for (let block = 0; block < size; block += 2 * half) {
        for (let one = block, root = 0; one < block + half; one++, root += step) {
          const other = one + half;
          const turnedRe = re[other]! * cos[root]! - im[other]! * sin[root]!;
          const turnedIm = re[other]! * sin[root]! + im[other]! * cos[root]!;
          re[other] = re[one]! - turnedRe;
          im[other] = im[one]! - turnedIm;
          re[one] = re[one]! + turnedRe;
          im[one] = im[one]! + turnedIm;
        }
      }
    }
  }

  // Swapping the real and imaginary parts reverses the direction.
  return (re, im, inverse = false) => (inverse ? forward(im, re) : forward(re, im));
}
