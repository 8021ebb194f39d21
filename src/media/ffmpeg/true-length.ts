/**
 * Checks the length that a file claims. Some recorders write "unknown" as a length of weeks, and whatever is made for
 * each second of such a video would fill the memory.
 */
import { open } from 'node:fs/promises';
import { finiteNumber } from '#shared/numbers.ts';

type Stream = Record<string, unknown>;

/** Some files are slightly longer than their streams, because they round differently. */
const ROUNDING_SECONDS = 1;
const LONG_SECONDS = 12 * 3600;
/** Fewer bytes per second mean that most of a long video is missing. Screen recordings have several times as many. */
const LEAST_BYTES_PER_SECOND = { long: 12_500, short: 1000 };

/** When the last stream ends, or null unless all tell their length. MP4 files have it from their list of pictures. */
function lastEnd(streams: readonly Stream[]): number | null {
  const ends = streams.map(
    ({ start_time, duration }) => (finiteNumber(duration) || NaN) + (finiteNumber(start_time) ?? 0),
  );
  return ends.length > 0 && ends.every(Number.isFinite) ? Math.max(...ends) : null;
}

/** In Matroska files, the element that holds everything but the head. Its size follows. */
const SEGMENT = Buffer.from('18538067', 'hex');
const HEAD_BYTES = 4096;

/** Whether a Matroska file is only the beginning of one, as after an unfinished copy. It still tells the whole length. */
export async function isBeginningOnly(path: string, bytes: number): Promise<boolean> {
  const file = await open(path);
  try {
    const { buffer: head } = await file.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0);
    const at = head.indexOf(SEGMENT) + SEGMENT.length;
    // All programs write this size with eight bytes. In a recording that a crash has ended, it is unknown.
    const isTold = at >= SEGMENT.length && head.readUInt16BE(at) === 0x0100;
    return isTold && at + 8 + head.readUIntBE(at + 2, 6) > bytes;
  } finally {
    await file.close();
  }
}

/** Returns null for a length that is missing or can't be true. It must then be measured. */
export function credibleLength(
  { duration, start_time }: Record<string, unknown>,
  streams: readonly Stream[],
  bytes: number,
): number | null {
  const claimed = finiteNumber(duration) || null;
  if (claimed === null) return null;
  const end = lastEnd(streams);
  const told = end === null ? null : end - (finiteNumber(start_time) ?? 0);
  const seconds = told !== null && claimed > told + ROUNDING_SECONDS ? told : claimed;
  if (seconds > LONG_SECONDS) return bytes < seconds * LEAST_BYTES_PER_SECOND.long ? null : seconds;
  return told === null && bytes < seconds * LEAST_BYTES_PER_SECOND.short ? null : seconds;
}
