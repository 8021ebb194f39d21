// Converts between 32-bit floats and the bits of 16-bit floats.

/** Extra digits are cut off, not rounded. */
export function f32ToF16(values: Float32Array): Uint16Array {
  return Uint16Array.from(new Uint32Array(values.buffer, values.byteOffset, values.length), (bits) => {
    const sign = (bits >>> 16) & 0x8000;
    const exponent = ((bits >>> 23) & 0xff) - 127 + 15;
    const mantissa = bits & 0x7fffff;
    if (exponent < -10) return sign;
    if (exponent <= 0) return sign | ((mantissa | 0x800000) >> (14 - exponent));
    return exponent >= 31 ? sign | 0x7c00 : sign | (exponent << 10) | (mantissa >> 13);
  });
}

/** Reads the bytes of any typed array, because newer engines return a special array type. */
export function f16ToF32({ buffer, byteOffset, byteLength }: ArrayBufferView): Float32Array {
  return Float32Array.from(new Uint16Array(buffer, byteOffset, byteLength / 2), (bits) => {
    const sign = bits & 0x8000 ? -1 : 1;
    const exponent = (bits >> 10) & 31;
    const mantissa = bits & 1023;
    if (exponent === 0) return sign * mantissa * 2 ** -24;
    if (exponent === 31) return mantissa ? Number.NaN : sign * Number.POSITIVE_INFINITY;
    return sign * (1 + mantissa / 1024) * 2 ** (exponent - 15);
  });
}
