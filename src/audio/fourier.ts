/**
 * The discrete Fourier transform of complex values, in place. Their number is a power of two. The inverse isn't divided
 * by it.
 */
export function transform(re: Float64Array, im: Float64Array, { inverse = false } = {}): void {
  const size = re.length;
  const swap = (values: Float64Array, one: number, other: number) => {
    const value = values[one]!;
    values[one] = values[other]!;
    values[other] = value;
  };
  for (let at = 1, mirror = 0; at < size; at++) {
    let bit = size >> 1;
    for (; mirror & bit; bit >>= 1) mirror ^= bit;
    mirror ^= bit;
    if (at < mirror) {
      swap(re, at, mirror);
      swap(im, at, mirror);
    }
  }

  const turn = ((inverse ? 2 : -2) * Math.PI) / size;
  const cos = Float64Array.from({ length: size >> 1 }, (_, step) => Math.cos(turn * step));
  const sin = Float64Array.from({ length: size >> 1 }, (_, step) => Math.sin(turn * step));
  for (let half = 1; half < size; half *= 2) {
    const step = size / (2 * half);
    for (let block = 0; block < size; block += 2 * half) {
      for (let k = 0; k < half; k++) {
        const one = block + k;
        const other = one + half;
        const rootRe = cos[k * step]!;
        const rootIm = sin[k * step]!;
        const turnedRe = re[other]! * rootRe - im[other]! * rootIm;
        const turnedIm = re[other]! * rootIm + im[other]! * rootRe;
        re[other] = re[one]! - turnedRe;
        im[other] = im[one]! - turnedIm;
        re[one] = re[one]! + turnedRe;
        im[one] = im[one]! + turnedIm;
      }
    }
  }
}
