/** Undoes the WOFF2 transforms of the tables `glyf`, `loca` and `hmtx`. All functions here throw on a damaged font. */
import { int16s, paddedLength, Reader, uint16s } from './reader.ts';

const COMPONENT = {
  wordArguments: 0x1,
  scale: 0x8,
  more: 0x20,
  twoScales: 0x40,
  matrix: 0x80,
  hinted: 0x100,
};
const ON_CURVE = 0x01;
const OVERLAP_SIMPLE = 0x40;
/** Flags for a point's x coordinate. Those for y are one bit higher. */
const [SHORT, SAME_OR_POSITIVE] = [0x02, 0x10];
const MAX_POINTS = 0xffff;

/** Distance of a point from the one before it. */
interface Step {
  dx: number;
  dy: number;
  isOnCurve: boolean;
}

/** Returns the distances of a step in x and y, without their signs, by the standard's table of triplet forms. */
function tripletSizes(form: number, data: Reader): [number, number] {
  if (form < 10) return [0, ((form & 14) << 7) + data.u8()];
  if (form < 20) return [(((form - 10) & 14) << 7) + data.u8(), 0];
  if (form < 84) {
    const both = data.u8();
    return [1 + ((form - 20) & 0x30) + (both >> 4), 1 + (((form - 20) & 0x0c) << 2) + (both & 0x0f)];
  }
  if (form < 120) {
    const row = form - 84;
    return [1 + (Math.floor(row / 12) << 8) + data.u8(), 1 + (((row % 12) >> 2) << 8) + data.u8()];
  }
  if (form >= 124) return [data.u16(), data.u16()];
  const both = data.u16() * 256 + data.u8();
  return [both >> 12, both & 0xfff];
}

function decodeTriplets(flags: Buffer, data: Reader): Step[] {
  return Array.from(flags, (flag) => {
    const form = flag & 0x7f;
    const [across, up] = tripletSizes(form, data);
    const isUp = form & (form < 10 ? 1 : 2);
    return { dx: form & 1 ? across : -across, dy: isUp ? up : -up, isOnCurve: flag < 0x80 };
  });
}

function boxOf(steps: readonly Step[]): Buffer {
  let [x, y, left, bottom, right, top] = [0, 0, Infinity, Infinity, -Infinity, -Infinity];
  for (const { dx, dy } of steps) {
    x += dx;
    y += dy;
    left = Math.min(left, x);
    bottom = Math.min(bottom, y);
    right = Math.max(right, x);
    top = Math.max(top, y);
  }
  return int16s(steps.length > 0 ? [left, bottom, right, top] : [0, 0, 0, 0]);
}

/** Writes the flags and coordinates of a simple glyph in TrueType's layout. Flags are never written as repeats. */
function pointBytes(steps: readonly Step[], overlaps: boolean): Buffer {
  const bytes = Buffer.alloc(5 * steps.length);
  let end = steps.length;
  for (const [axis, field] of (['dx', 'dy'] as const).entries()) {
    for (const [index, step] of steps.entries()) {
      const delta = step[field];
      let flags = delta === 0 ? SAME_OR_POSITIVE : 0;
      if (Math.abs(delta) > 255) end = bytes.writeInt16BE(delta, end);
      else if (delta !== 0) {
        flags = SHORT | (delta > 0 ? SAME_OR_POSITIVE : 0);
        end = bytes.writeUInt8(Math.abs(delta), end);
      }
      bytes[index]! |= (flags << axis) | (step.isOnCurve ? ON_CURVE : 0);
    }
  }
  if (overlaps) bytes[0]! |= OVERLAP_SIMPLE;
  return bytes.subarray(0, end);
}

function openStreams(table: Reader) {
  const sizes = Array.from({ length: 7 }, table.u32);
  const next = () => new Reader(table.bytes(sizes.shift()!));
  return {
    contours: next(),
    points: next(),
    flags: next(),
    glyphs: next(),
    composites: next(),
    boxes: next(),
    instructions: next(),
  };
}
type Streams = ReturnType<typeof openStreams>;

function instructionsOf({ glyphs, instructions }: Streams): Buffer[] {
  const length = glyphs.u255();
  return [uint16s([length]), instructions.bytes(length)];
}

/** Returns the data of a simple glyph after its number of contours. */
function simpleGlyph(streams: Streams, contours: number, box: Buffer | null, overlaps: boolean): Buffer[] {
  let points = 0;
  const ends = Array.from({ length: contours }, () => {
    points += streams.points.u255();
    return points - 1;
  });
  if (points > MAX_POINTS) throw new RangeError('woff2: 점이 너무 많음');
  const steps = decodeTriplets(streams.flags.bytes(points), streams.glyphs);
  return [box ?? boxOf(steps), uint16s(ends), ...instructionsOf(streams), pointBytes(steps, overlaps)];
}

/** Returns the size of a component's record without its flags. */
function componentSize(flags: number): number {
  const place = flags & COMPONENT.wordArguments ? 4 : 2;
  if (flags & COMPONENT.scale) return 4 + place;
  if (flags & COMPONENT.twoScales) return 6 + place;
  return flags & COMPONENT.matrix ? 10 + place : 2 + place;
}

/** Returns the data of a composite glyph after its number of contours. */
function compositeGlyph(streams: Streams, box: Buffer | null): Buffer[] {
  if (!box) throw new RangeError('woff2: 합성 글리프에 상자 없음');
  const { composites } = streams;
  const start = composites.at;
  let [flags, allFlags] = [COMPONENT.more, 0];
  while (flags & COMPONENT.more) {
    flags = composites.u16();
    allFlags |= flags;
    composites.bytes(componentSize(flags));
  }
  const records = composites.data.subarray(start, composites.at);
  return [box, records, ...(allFlags & COMPONENT.hinted ? instructionsOf(streams) : [])];
}

function nextGlyph(streams: Streams, hasBox: boolean, overlaps: boolean): Buffer {
  const contours = streams.contours.i16();
  if (contours < -1) throw new RangeError('woff2: 윤곽 수가 틀림');
  if (contours === 0 && hasBox) throw new RangeError('woff2: 빈 글리프에 상자');
  if (contours === 0) return Buffer.alloc(0);
  const box = hasBox ? streams.boxes.bytes(8) : null;
  const parts = contours > 0 ? simpleGlyph(streams, contours, box, overlaps) : compositeGlyph(streams, box);
  return Buffer.concat([int16s([contours]), ...parts]);
}

function locaOf(offsets: readonly number[], isLong: boolean): Buffer {
  if (!isLong) return uint16s(offsets.map((offset) => offset / 2));
  const loca = Buffer.alloc(4 * offsets.length);
  for (const [index, offset] of offsets.entries()) loca.writeUInt32BE(offset, 4 * index);
  return loca;
}

const hasBit = (bitmap: Buffer | null, index: number) =>
  bitmap !== null && (bitmap[index >> 3]! & (0x80 >> (index & 7))) !== 0;

interface RebuiltGlyphs {
  glyf: Buffer;
  loca: Buffer;
  /** Left edge of each glyph. */
  xMins: number[];
}

/** `room` is the most bytes that the glyphs may take. */
export function rebuildGlyf(data: Buffer, room: number): RebuiltGlyphs {
  const table = new Reader(data);
  const [, options, count, indexFormat] = [table.u16(), table.u16(), table.u16(), table.u16()];
  const streams = openStreams(table);
  const overlaps = options & 1 ? table.bytes(Math.ceil(count / 8)) : null;
  const boxed = streams.boxes.bytes(4 * Math.ceil(count / 32));

  let used = 0;
  const offsets = [0];
  const glyphs = Array.from({ length: count }, (_, index) => {
    const glyph = nextGlyph(streams, hasBit(boxed, index), hasBit(overlaps, index));
    used += glyph.length + 3;
    if (used > room) throw new RangeError('woff2: glyf 가 원래 길이를 넘음');
    offsets.push(offsets[index]! + paddedLength(glyph.length));
    return glyph;
  });
  const glyf = Buffer.alloc(offsets[count]!);
  for (const [index, glyph] of glyphs.entries()) glyph.copy(glyf, offsets[index]);
  const xMins = glyphs.map((glyph) => (glyph.length > 0 ? glyph.readInt16BE(2) : 0));
  return { glyf, loca: locaOf(offsets, indexFormat !== 0), xMins };
}

/**
 * Rebuilds the table of widths. The first `widthCount` glyphs have their own widths. Missing side bearings equal the
 * glyphs' left edges.
 */
export function rebuildHmtx(data: Buffer, widthCount: number, xMins: readonly number[]): Buffer {
  if (widthCount > xMins.length) throw new RangeError('woff2: 너비가 글리프보다 많음');
  const table = new Reader(data);
  const leftOut = table.u8();
  const widths = Array.from({ length: widthCount }, table.u16);
  const hmtx = Buffer.alloc(2 * (widthCount + xMins.length));
  let end = 0;
  for (const [index, xMin] of xMins.entries()) {
    const hasWidth = index < widthCount;
    if (hasWidth) end = hmtx.writeUInt16BE(widths[index]!, end);
    end = hmtx.writeInt16BE(leftOut & (hasWidth ? 1 : 2) ? xMin : table.i16(), end);
  }
  return hmtx;
}
