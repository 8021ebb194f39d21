/**
 * Reads what captions need to know about an OpenType font: its family name, which characters it has and how wide they
 * are. A font library would read every outline first, which takes 100 ms and more for a Korean font. In a collection
 * only the first font is read.
 *
 * Each table is a view that ends where the table ends, so reading a damaged font throws instead of returning other
 * bytes.
 */
import { sanitizeFontFamily } from '#shared/font-family.ts';
import { paddedLength, uint16s } from './fonts/woff2/reader.ts';

const tagCode = (tag: string) => new DataView(new TextEncoder().encode(tag).buffer).getUint32(0);

const COLLECTION = tagCode('ttcf');
const FONT_TAGS = new Set([0x00010000, tagCode('OTTO'), tagCode('true')]);
/** Each record takes a search through a table, so a font with thousands of them would block the core. */
const MAX_CMAP_RECORDS = 16;
const HANGUL_PROBE = 0xac00;

function viewOf(bytes: Uint8Array, from = 0, length = bytes.byteLength - from): DataView {
  if (from + length > bytes.byteLength) throw new RangeError('the font ends before its table');
  return new DataView(bytes.buffer, bytes.byteOffset + from, length);
}

/** Returns the position of a table and of its record, or null when the font lacks it or the file is no font. */
function findTable(
  bytes: Uint8Array,
  tag: string,
): { record: number; offset: number; length: number } | null {
  const file = viewOf(bytes);
  const start = file.getUint32(0) === COLLECTION && file.getUint32(8) > 0 ? file.getUint32(12) : 0;
  if (!FONT_TAGS.has(file.getUint32(start))) return null;
  const code = tagCode(tag);
  const end = start + 12 + file.getUint16(start + 4) * 16;
  for (let record = start + 12; record < end; record += 16) {
    if (file.getUint32(record) === code) {
      return { record, offset: file.getUint32(record + 8), length: file.getUint32(record + 12) };
    }
  }
  return null;
}

/** Throws on a damaged font. */
export function fontTable(bytes: Uint8Array, tag: string): DataView | null {
  const table = findTable(bytes, tag);
  return table && viewOf(bytes, table.offset, table.length);
}

/**
 * Looks up a character in one subtable of the font's character map. Returns 0 for a missing character, and null for an
 * unsupported format.
 */
function glyphInSubtable(cmap: DataView, start: number, codePoint: number): number | null {
  const format = cmap.getUint16(start);
  if (format === 12) {
    const groups = start + 16;
    const end = groups + cmap.getUint32(start + 12) * 12;
    cmap.getUint8(end - 1);
    for (let group = groups; group < end; group += 12) {
      const first = cmap.getUint32(group);
      if (codePoint >= first && codePoint <= cmap.getUint32(group + 4)) {
        return cmap.getUint32(group + 8) + codePoint - first;
      }
    }
    return 0;
  }
  if (format !== 4) return null;
  // Size in bytes of each of the four arrays: last code, first code, delta, and offset to the glyph ids of each
  // segment.
  const size = cmap.getUint16(start + 6);
  const lasts = start + 14;
  const firsts = lasts + size + 2;
  cmap.getUint8(firsts + 3 * size - 1);
  for (let at = 0; at < size; at += 2) {
    const first = cmap.getUint16(firsts + at);
    if (codePoint < first || codePoint > cmap.getUint16(lasts + at)) continue;
    const delta = cmap.getUint16(firsts + size + at);
    const offsetAt = firsts + 2 * size + at;
    const offset = cmap.getUint16(offsetAt);
    const glyph = offset === 0 ? codePoint : cmap.getUint16(offsetAt + offset + 2 * (codePoint - first));
    return glyph === 0 ? 0 : (glyph + delta) % 0x10000;
  }
  return 0;
}

/** Returns the glyph of a character, 0 when the font lacks it, or null when no Unicode subtable can be read. */
export function glyphOf(cmap: DataView, codePoint: number): number | null {
  let answer: number | null = null;
  const records = Math.min(cmap.getUint16(2), MAX_CMAP_RECORDS);
  for (let record = 4; record < 4 + records * 8 && record + 8 <= cmap.byteLength; record += 8) {
    const platform = cmap.getUint16(record);
    const encoding = cmap.getUint16(record + 2);
    if (platform !== 0 && !(platform === 3 && (encoding === 1 || encoding === 10))) continue;
    const glyph = orNull(() => glyphInSubtable(cmap, cmap.getUint32(record + 4), codePoint));
    if (glyph) return glyph;
    answer ??= glyph;
  }
  return answer;
}

function orNull<Value>(read: () => Value): Value | null {
  try {
    return read();
  } catch {
    return null;
  }
}

/** Whether a font can write Korean. Returns null when this can't be determined. */
export function hasHangulGlyph(bytes: Uint8Array): boolean | null {
  return orNull(() => {
    const cmap = fontTable(bytes, 'cmap');
    const glyph = cmap && glyphOf(cmap, HANGUL_PROBE);
    return glyph === null ? null : glyph > 0;
  });
}

const FAMILY_NAME = 1;
const STYLE_NAME = 2;
const FULL_NAME = 4;

/** Returns a copy of a font with another family name. Its names stand behind everything else, so that nothing moves. */
export function withFontFamily(bytes: Uint8Array, family: string): Uint8Array {
  const { record } = findTable(bytes, 'name')!;
  const text = Buffer.from(family, 'utf16le').swap16();
  const rows = [FAMILY_NAME, FULL_NAME].flatMap((name) => [3, 1, 0x409, name, text.length, 0]);
  const names = Buffer.concat([uint16s([0, 2, 6 + rows.length * 2, ...rows]), text]);
  const offset = paddedLength(bytes.byteLength);
  const font = Buffer.alloc(offset + paddedLength(names.length));
  font.set(bytes);
  font.set(names, offset);
  font.writeUInt32BE(offset, record + 8);
  font.writeUInt32BE(names.length, record + 12);
  return font;
}

/** Returns a name of the Windows records, else the first Macintosh one. */
function parseName(bytes: Uint8Array, wanted: number): string | null {
  return orNull(() => {
    const table = findTable(bytes, 'name');
    if (!table) return null;
    // Some fonts store texts behind the end that the table states.
    const names = viewOf(bytes, table.offset);
    const texts = names.getUint16(4);
    let macintosh: string | null = null;
    const end = 6 + names.getUint16(2) * 12;
    for (let record = 6; record < end && record + 12 <= names.byteLength; record += 12) {
      const [platform, encoding, , name, length, offset] = [0, 2, 4, 6, 8, 10].map((at) =>
        names.getUint16(record + at),
      ) as [number, number, number, number, number, number];
      const from = table.offset + texts + offset;
      if (name !== wanted || from + length > bytes.byteLength) continue;
      const text = bytes.subarray(from, from + length);
      if (platform === 3 && [0, 1, 10].includes(encoding)) {
        const family = cleanName(new TextDecoder('utf-16be', { fatal: true }).decode(text));
        if (family) return family;
      } else if (platform === 1) {
        macintosh ??= cleanName(String.fromCharCode(...text));
      }
    }
    return macintosh;
  });
}

/** Returns the name by which libass finds a font. */
export const parseFontFamily = (bytes: Uint8Array) => parseName(bytes, FAMILY_NAME);

/** Returns what tells the fonts of a family apart, like Regular, Bold or Italic. */
export const parseFontStyle = (bytes: Uint8Array) => parseName(bytes, STYLE_NAME) ?? 'Regular';

const cleanName = (text: string) => sanitizeFontFamily(text.replaceAll('\u0000', ''));
