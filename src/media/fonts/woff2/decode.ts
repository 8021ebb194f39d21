/**
 * Converts a WOFF2 web font to an ordinary font. The file may be hostile, so each limit is checked before the work that
 * it bounds.
 */
import { brotliDecompressSync } from 'node:zlib';
import type { DecodedFont } from '../../user-fonts.ts';
import { rebuildGlyf, rebuildHmtx } from './glyph-tables.ts';
import { Reader } from './reader.ts';
import { buildSfnt, type FontTable } from './sfnt.ts';

/** "wOF2", "ttcf" and "OTTO" */
const [SIGNATURE, COLLECTION, CFF_FLAVOR] = [0x774f4632, 0x74746366, 0x4f54544f];
const HEADER_BYTES = 48;
export const MAX_OUTPUT = 60 * 1024 * 1024;

/** Table names in the standard's order. The index after the last one means that the name is written out. */
const KNOWN_TAGS = `
  cmap head hhea hmtx maxp name OS/2 post cvt fpgm glyf loca prep CFF VORG EBDT EBLC gasp hdmx kern LTSH
  PCLT VDMX vhea vmtx BASE GDEF GPOS GSUB EBSC JSTF MATH CBDT CBLC COLR CPAL SVG sbix acnt avar bdat bloc
  bsln cvar fdsc feat fmtx fvar gvar hsty just lcar mort morx opbd prop trak Zapf Silf Glat Gloc Feat Sill`
  .trim()
  .split(/\s+/)
  .map((tag) => tag.padEnd(4));

interface TableEntry {
  tag: string;
  origLength: number;
  transformed: boolean;
  /** Bytes that the table takes in the decompressed block. */
  length: number;
}
type StoredTable = TableEntry & FontTable;

/** Rebuilt glyphs may be slightly larger than the originals, because their flags are written without repeats. */
const glyfRoom = (origLength: number) => Math.min(MAX_OUTPUT, origLength + (origLength >> 3) + 65_536);

function isWoff2(bytes: Buffer): boolean {
  return bytes.length >= 4 && bytes.readUInt32BE() === SIGNATURE;
}

function readEntry(file: Reader): TableEntry {
  const flags = file.u8();
  const tag = KNOWN_TAGS[flags & 63] ?? file.bytes(4).toString('latin1');
  const origLength = file.base128();
  const isFirstVersion = flags >> 6 === 0;
  const transformed = tag === 'glyf' || tag === 'loca' ? isFirstVersion : !isFirstVersion;
  return { tag, origLength, transformed, length: transformed ? file.base128() : origLength };
}

function readTables(file: Reader, count: number, compressedSize: number): StoredTable[] {
  const entries = Array.from({ length: count }, () => readEntry(file));
  const total = (field: 'length' | 'origLength') => entries.reduce((sum, entry) => sum + entry[field], 0);
  if (Math.max(total('origLength'), total('length')) > MAX_OUTPUT) throw new RangeError('woff2: 너무 큼');
  const maxOutputLength = Math.max(1, total('length'));
  const block = new Reader(brotliDecompressSync(file.bytes(compressedSize), { maxOutputLength }));
  return entries.map((entry) => ({ ...entry, data: block.bytes(entry.length) }));
}

function untransformed(tables: readonly StoredTable[]): FontTable[] {
  const [glyf, loca, hhea] = ['glyf', 'loca', 'hhea'].map((name) => tables.find(({ tag }) => tag === name));
  const glyphs = glyf?.transformed && loca?.transformed && rebuildGlyf(glyf.data, glyfRoom(glyf.origLength));
  return tables.map(({ tag, data, transformed }) => {
    if (!transformed) return { tag, data };
    if (glyphs && (tag === 'glyf' || tag === 'loca')) return { tag, data: glyphs[tag] };
    if (!glyphs || !hhea || tag !== 'hmtx') throw new RangeError('woff2: 모르는 변환');
    return { tag, data: rebuildHmtx(data, hhea.data.readUInt16BE(34), glyphs.xMins) };
  });
}

/** Returns null for a collection, and for a damaged or too large font. */
export function decodeWoff2(input: Uint8Array): DecodedFont | null {
  const bytes = Buffer.from(input.buffer, input.byteOffset, input.byteLength);
  if (!isWoff2(bytes) || bytes.length < HEADER_BYTES) return null;
  const [flavor, count, sfntSize] = [bytes.readUInt32BE(4), bytes.readUInt16BE(12), bytes.readUInt32BE(16)];
  if (flavor === COLLECTION || count === 0 || sfntSize > MAX_OUTPUT) return null;
  try {
    const tables = readTables(new Reader(bytes.subarray(HEADER_BYTES)), count, bytes.readUInt32BE(20));
    // Duplicate tables are refused, because each copy would receive the rebuilt data without any limit.
    if (new Set(tables.map(({ tag }) => tag)).size < count) return null;
    return { sfnt: buildSfnt(flavor, untransformed(tables)), ext: flavor === CFF_FLAVOR ? '.otf' : '.ttf' };
  } catch {
    return null;
  }
}
