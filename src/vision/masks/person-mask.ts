/**
 * Defines person masks: one grey picture for each frame of a part of the source, with 255 where a person is. Film and
 * stage select their pictures by the same rules.
 */

import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp } from '#shared/numbers.ts';

/** Names the method. Masks made with another one are made again. */
export const MASK_VERSION = 'ssl-g6c15t121-3';
export const MASK_DIR = 'person-mask';
const MASK_BYTES_PER_SECOND_MAX = 600_000;

/** The limit is calculated for 30 frames per second and grows with a higher frame rate. */
export const maskBytesMax = (seconds: number, fps: number) =>
  seconds * MASK_BYTES_PER_SECOND_MAX * clamp(fps / 30, 1, 8);

export const SAME_SECONDS = 1e-6;

export interface FrameTimes {
  /** Time base of the source, such as "1/15360". */
  tb: string;
  t0: SourceSeconds;
  /** Time of each frame since the first one, in units of the time base. */
  ticks: number[];
}

export interface PersonMaskMeta extends Partial<FrameTimes> {
  version: string;
  fingerprint: string;
  start: SourceSeconds;
  end: SourceSeconds;
  fps: number;
  frames: number;
  width: number;
  height: number;
  bytes: number;
}

export interface StoredMask extends PersonMaskMeta {
  stem: string;
  /** `path` and the next two fields describe the mask's file of PNGs. */
  path: string;
  fileBytes: number;
  mtimeMs: number;
}

export function parseTimeBase(tb: unknown): { num: number; den: number } | null {
  const [, num, den] = /^([1-9]\d*)\/([1-9]\d*)$/.exec(String(tb)) ?? [];
  return num ? { num: Number(num), den: Number(den) } : null;
}

/** Returns the seconds of one tick, or null for an invalid time base. */
function tickSeconds(tb: unknown): number | null {
  const base = parseTimeBase(tb);
  return base && base.num / base.den;
}

export function hasFrameTimes<Meta extends PersonMaskMeta>(meta: Meta): meta is Meta & FrameTimes {
  const { tb, t0, ticks, frames } = meta;
  if (tickSeconds(tb) === null || !Number.isFinite(t0) || !Array.isArray(ticks)) return false;
  const rises = (tick: number, index: number) => (index === 0 ? tick === 0 : tick > ticks[index - 1]!);
  return ticks.length === Math.floor(frames) && ticks.every(Number.isInteger) && ticks.every(rises);
}

export const maskCovers = (meta: PersonMaskMeta, start: SourceSeconds, end: SourceSeconds) =>
  meta.start <= start + SAME_SECONDS && meta.end >= end - SAME_SECONDS;

/** Returns the shortest mask of this source that contains the whole range. */
export function coverFor<Meta extends PersonMaskMeta>(
  metas: readonly Meta[],
  fingerprint: string,
  start: SourceSeconds,
  end: SourceSeconds,
): Meta | null {
  const covers = metas
    .filter((meta) => meta.version === MASK_VERSION && meta.fingerprint === fingerprint)
    .filter((meta) => maskCovers(meta, start, end));
  return covers.sort((one, other) => one.end - one.start - (other.end - other.start))[0] ?? null;
}

/** Returns the mask of the first frame that is decoded after seeking to this moment. */
export function startFrameFor(meta: PersonMaskMeta, seconds: SourceSeconds): number {
  const last = Math.max(1, Math.floor(meta.frames)) - 1;
  if (!hasFrameTimes(meta)) return clamp(Math.round((seconds - meta.start) * meta.fps) || 0, 0, last);
  const wanted = (seconds - meta.t0) / tickSeconds(meta.tb)! - 0.5;
  const found = meta.ticks.findIndex((tick) => tick >= wanted);
  return found < 0 ? last : found;
}

/** Returns the mask of the frame that is visible at a moment, or null outside the mask's range. */
export function personMaskFrameAt(meta: PersonMaskMeta, seconds: SourceSeconds): number | null {
  if (!maskCovers(meta, seconds, seconds)) return null;
  const moment = seconds + 0.001;
  // Uses the earlier frame. The nearest one would be the next frame during half of the time, and the mask would be
  // ahead of its picture.
  if (!hasFrameTimes(meta)) return Math.min(Math.floor((moment - meta.start) * meta.fps), meta.frames - 1);
  const target = (moment - meta.t0) / tickSeconds(meta.tb)!;
  return Math.max(
    0,
    meta.ticks.findLastIndex((tick) => tick <= target),
  );
}

/** Returns when a frame is in the source, or null for a mask without frame times. */
export function frameSecondsOf(meta: PersonMaskMeta, frame: number): SourceSeconds | null {
  return hasFrameTimes(meta) ? meta.t0 + meta.ticks[frame]! * tickSeconds(meta.tb)! : null;
}

/** Returns the times from a frame to one after the given moment, relative to that frame. */
export function maskTicksFor(
  meta: PersonMaskMeta,
  startFrame: number,
  endSeconds: SourceSeconds,
): Pick<FrameTimes, 'tb' | 'ticks'> | null {
  if (!hasFrameTimes(meta)) return null;
  const ticks = meta.ticks.slice(startFrame, Math.max(startFrame + 1, startFrameFor(meta, endSeconds) + 2));
  return { tb: meta.tb, ticks: ticks.map((tick) => tick - ticks[0]!) };
}

const PNG_SIGNATURE = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a];
const IEND = 0x49454e44;
/** Size of a chunk's length, type and checksum. */
const CHUNK_BYTES = 12;

type PngPlace = [offset: number, length: number];

/** Returns the positions of the PNGs in a series, up to the first that is cut off or damaged. */
export function wholePngs(bytes: Uint8Array): PngPlace[] {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const frames: PngPlace[] = [];
  for (let at = 0; at < bytes.length; ) {
    const start = at;
    if (PNG_SIGNATURE.some((byte, index) => bytes[start + index] !== byte)) return frames;
    at += PNG_SIGNATURE.length;
    for (let type = 0; type !== IEND; at += CHUNK_BYTES + view.getUint32(at)) {
      if (at + CHUNK_BYTES > bytes.length) return frames;
      type = view.getUint32(at + 4);
    }
    if (at > bytes.length) return frames;
    frames.push([start, at - start]);
  }
  return frames;
}

/** Returns the position of each PNG in a series, or null when the data is damaged. */
export function pngFrameOffsets(bytes: Uint8Array): PngPlace[] | null {
  const frames = wholePngs(bytes);
  const [offset, length] = frames.at(-1) ?? [0, 0];
  return length > 0 && offset + length === bytes.length ? frames : null;
}
