/**
 * Defines how a mask is made: its size, range and name, the arguments of the programs, and which masks are removed when
 * space is short.
 */

import type { SourceSeconds } from '#shared/clocks.ts';
import { decimalText, finiteNumber, roundTo } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import type { Size } from '#shared/render/render-types.ts';
import {
  type FrameTimes,
  MASK_VERSION,
  parseTimeBase,
  SAME_SECONDS,
  type StoredMask,
} from './person-mask.ts';

const MASK_LONG_SIDE = 640;
const PROJECT_MASK_BYTES_MAX = 1024 ** 3;
/** These flags give the same pixels on every processor. */
const SCALER = 'area+accurate_rnd+bitexact';

export interface MaskRange {
  start: SourceSeconds;
  end: SourceSeconds;
}

export function maskSize({ width, height }: Size): Size {
  const scale = MASK_LONG_SIDE / Math.max(width, height);
  const evenSide = (side: number) => Math.max(2, 2 * Math.round((side * scale) / 2));
  return { width: evenSide(width), height: evenSide(height) };
}

/**
 * Returns a range slightly larger than the cut, so that small changes of the cut keep its mask. Returns an empty range
 * for a cut behind the source's end.
 */
export function maskRange({ start, end }: MaskRange, duration: number): MaskRange {
  const from = Math.max(0, Math.floor(start) - 1);
  const to = Math.min(Math.ceil(end) + 1, duration > 0 ? duration : Number.POSITIVE_INFINITY);
  // A cut to the source's end may use a slightly longer duration than the probe reports. It must still be covered.
  const reach = start < to ? Math.ceil(roundTo(end * 1000, 3)) / 1000 : 0;
  return { start: from, end: roundTo(Math.max(from, to, reach), 3) };
}

export const maskFileStem = (fingerprint: string, { start, end }: MaskRange) =>
  [fingerprint.slice(0, 16), Math.round(start * 1000), Math.round(end * 1000), MASK_VERSION].join('-');

const secondsText = (seconds: number) => decimalText(roundTo(seconds, 3));

export const decodeArgs = (videoPath: string, { start, end }: MaskRange, { width, height }: Size) => [
  ...['-v', 'error', '-nostdin', '-ss', secondsText(start), '-i', videoPath, '-t', secondsText(end - start)],
  ...['-map', '0:v:0', '-an', '-sn', '-dn', '-vf', `scale=${width}:${height}:flags=${SCALER},format=rgba`],
  ...['-sws_flags', SCALER, '-fps_mode', 'passthrough', '-f', 'rawvideo', '-pix_fmt', 'rgba', '-'],
];

/** A low compression level is used, because the highest takes seven times as long for masks and saves nothing. */
export const encodeArgs = ({ width, height }: Size, fpsText: string, outPath: string) => [
  ...['-v', 'error', '-nostdin', '-y', '-f', 'rawvideo', '-pix_fmt', 'gray', '-s', `${width}x${height}`],
  ...['-r', fpsText, '-i', '-', '-c:v', 'png', '-pred', 'up', '-compression_level', '6'],
  ...['-f', 'image2pipe', outPath],
];

/** Reads no pictures, and begins early enough to include a key frame before the range. */
export const framePtsArgs = (videoPath: string, { start, end }: MaskRange) => [
  ...['-v', 'error', '-select_streams', 'v:0'],
  ...['-read_intervals', `${secondsText(Math.max(0, start - 3))}%${secondsText(end + 1)}`],
  ...['-show_entries', 'packet=pts:stream=time_base:format=start_time', '-of', 'json', videoPath],
];

/** Reads the output of `framePtsArgs`. Returns null unless it lists exactly the frames that were decoded. */
export function frameTimesFrom(
  probed: unknown,
  { start, end }: MaskRange,
  frames: number,
): FrameTimes | null {
  const { streams, format, packets } = asRecord(probed) ?? {};
  const base = Array.isArray(streams) && parseTimeBase(asRecord(streams[0])?.time_base);
  if (!base || !Array.isArray(packets)) return null;
  const startTime = finiteNumber(asRecord(format)?.start_time) ?? 0;
  const timeOf = (pts: number) => (pts * base.num) / base.den - startTime;
  const kept = [...new Set(packets.map((packet) => asRecord(packet)?.pts as number))]
    .filter((pts) => Number.isInteger(pts) && timeOf(pts) >= start - SAME_SECONDS)
    .filter((pts) => timeOf(pts) < end - SAME_SECONDS)
    .sort((one, other) => one - other);
  const [first] = kept;
  if (first === undefined || kept.length !== frames) return null;
  return {
    tb: `${base.num}/${base.den}`,
    t0: roundTo(timeOf(first), 6),
    ticks: kept.map((pts) => pts - first),
  };
}

/**
 * Returns the masks to remove, oldest first, until the project is within its limit. Masks in use count towards the
 * limit but are kept.
 */
export function sweepKeeping(
  masks: readonly Pick<StoredMask, 'stem' | 'fileBytes' | 'mtimeMs'>[],
  used: ReadonlySet<string>,
  limit = PROJECT_MASK_BYTES_MAX,
): string[] {
  let total = masks.reduce((sum, { fileBytes }) => sum + fileBytes, 0);
  const removed: string[] = [];
  for (const { stem, fileBytes } of masks.toSorted((one, other) => one.mtimeMs - other.mtimeMs)) {
    if (total <= limit || used.has(stem)) continue;
    removed.push(stem);
    total -= fileBytes;
  }
  return removed;
}
