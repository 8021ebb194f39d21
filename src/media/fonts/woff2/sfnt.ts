import { paddedLength, uint16s } from './reader.ts';

export interface FontTable {
  tag: string;
  data: Buffer;
}

/** The checksum that a complete font must have. */
const FONT_CHECKSUM = 0xb1b0afba;
/** Position in the `head` table of the value that corrects the font's checksum. */
const ADJUSTMENT_AT = 8;

/** The bytes must be padded to a multiple of four. */
function checksum(bytes: Buffer): number {
  let sum = 0;
  for (let at = 0; at < bytes.length; at += 4) sum = (sum + bytes.readUInt32BE(at)) >>> 0;
  return sum;
}

/** Builds a TrueType or OpenType file from tables in any order. */
export function buildSfnt(flavor: number, tables: readonly FontTable[]): Buffer {
  const sorted = tables.toSorted((one, other) => (one.tag < other.tag ? -1 : 1));
  let offset = 12 + 16 * sorted.length;
  const font = Buffer.alloc(sorted.reduce((size, { data }) => size + paddedLength(data.length), offset));
  const levels = Math.floor(Math.log2(sorted.length));
  const searchRange = 16 * 2 ** levels;
  font.writeUInt32BE(flavor);
  uint16s([sorted.length, searchRange, levels, 16 * sorted.length - searchRange]).copy(font, 4);

  let adjustmentAt: number | null = null;
  for (const [index, { tag, data }] of sorted.entries()) {
    const end = offset + paddedLength(data.length);
    data.copy(font, offset);
    if (tag === 'head' && data.length >= ADJUSTMENT_AT + 4) {
      adjustmentAt = offset + ADJUSTMENT_AT;
      font.writeUInt32BE(0, adjustmentAt);
    }
    const record = 12 + 16 * index;
    font.write(tag, record, 'latin1');
    font.writeUInt32BE(checksum(font.subarray(offset, end)), record + 4);
    font.writeUInt32BE(offset, record + 8);
    font.writeUInt32BE(data.length, record + 12);
    offset = end;
  }
  if (adjustmentAt !== null) font.writeUInt32BE((FONT_CHECKSUM - checksum(font)) >>> 0, adjustmentAt);
  return font;
}
