/** Reads big-endian data. It throws at the end of its bytes, so a read never runs into the next stream. */
export class Reader {
  at = 0;
  readonly data: Buffer;

  constructor(data: Buffer) {
    this.data = data;
  }

  /** Skips `count` bytes and returns the position where they begin. */
  private pass(count: number): number {
    if (this.at + count > this.data.length) throw new RangeError('woff2: 끝을 넘음');
    this.at += count;
    return this.at - count;
  }

  u8 = () => this.data[this.pass(1)]!;
  u16 = () => this.data.readUInt16BE(this.pass(2));
  i16 = () => this.data.readInt16BE(this.pass(2));
  u32 = () => this.data.readUInt32BE(this.pass(4));
  /** Returns a view, not a copy. */
  bytes = (count: number) => this.data.subarray(this.pass(count), this.at);

  /** Reads the standard's UIntBase128 number. */
  base128(): number {
    let value = 0;
    for (let count = 0; count < 5; count += 1) {
      const byte = this.u8();
      if (count === 0 && byte === 0x80) throw new RangeError('woff2: 앞 0');
      value = value * 128 + (byte & 0x7f);
      if (value > 0xffffffff) throw new RangeError('woff2: 넘침');
      if (byte < 0x80) return value;
    }
    throw new RangeError('woff2: 길이 다섯 넘음');
  }

  /** Reads the standard's 255UInt16 number. */
  u255(): number {
    const code = this.u8();
    if (code === 253) return this.u16();
    if (code === 254) return this.u8() + 506;
    return code === 255 ? this.u8() + 253 : code;
  }
}

/** Writes signed 16-bit values. Throws when a value doesn't fit. */
export function int16s(values: readonly number[]): Buffer {
  const bytes = Buffer.allocUnsafe(2 * values.length);
  for (const [index, value] of values.entries()) bytes.writeInt16BE(value, 2 * index);
  return bytes;
}

/** Writes unsigned 16-bit values. Throws when a value doesn't fit. */
export function uint16s(values: readonly number[]): Buffer {
  const bytes = Buffer.allocUnsafe(2 * values.length);
  for (const [index, value] of values.entries()) bytes.writeUInt16BE(value, 2 * index);
  return bytes;
}

export const paddedLength = (length: number) => Math.ceil(length / 4) * 4;
