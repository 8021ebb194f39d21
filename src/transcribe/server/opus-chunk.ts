// Measures a chunk's Ogg/Opus file by the server's rules, so that no chunk is sent that the server would refuse.
import { SERVER_MAX_CHUNK_SEC } from './chunk-plan.ts';

export interface ChunkMeasure {
  /**
   * Length of the sound in the file's packets. Infinity for an invalid file, which therefore never counts as silence.
   */
  audioSeconds: number;
  /** True when the timestamps of a valid file don't match the length of its packets. The server would refuse it. */
  timeMismatch: boolean;
}

export const SILENT_CHUNK_SEC = 0.01;
const UNKNOWN: ChunkMeasure = { audioSeconds: Number.POSITIVE_INFINITY, timeMismatch: false };

const SAMPLES_PER_MS = 48;
const PAGE_HEAD_BYTES = 27;
const CONTINUED = 1;
const END_OF_STREAM = 4;
const NO_GRANULE = 0xffff_ffff_ffff_ffffn;

const startsWith = (bytes: Buffer, text: string) => bytes.toString('latin1', 0, text.length) === text;

/** Returns the length of a frame from the first byte of its packet. */
function frameMs(toc: number): number {
  const configuration = toc >> 3;
  if (configuration >= 16) return 2.5 * 2 ** (configuration % 4);
  if (configuration >= 12) return 10 * 2 ** (configuration % 2);
  return configuration % 4 === 3 ? 60 : 10 * 2 ** (configuration % 4);
}

/** Returns null for an invalid packet. */
function packetSamples(packet: Buffer): number | null {
  const [toc, second = 0] = packet;
  if (toc === undefined) return null;
  const frames = [1, 2, 2, second & 63][toc & 3]!;
  const length = frameMs(toc) * frames;
  return length > 0 && length <= 120 ? length * SAMPLES_PER_MS : null;
}

interface OggStream {
  packets: Buffer[];
  /** The last timestamp in the pages, in samples. */
  granule: number;
  ended: boolean;
}

/** Returns null when any page is invalid. */
function readPages(bytes: Buffer): OggStream | null {
  const packets: Buffer[] = [];
  let open: Buffer[] = [];
  let granule = 0;
  let ended = false;
  let at = 0;
  for (let sequence = 0; at + PAGE_HEAD_BYTES <= bytes.length; sequence += 1) {
    const page = bytes.subarray(at);
    const flags = page[5]!;
    const bodyAt = PAGE_HEAD_BYTES + page[26]!;
    const sizes = page.subarray(PAGE_HEAD_BYTES, bodyAt);
    const pageEnd = sizes.reduce((end, size) => end + size, bodyAt);
    const isInOrder =
      startsWith(page, 'OggS\0') &&
      page.readUInt32LE(14) === bytes.readUInt32LE(14) &&
      page.readUInt32LE(18) === sequence &&
      Boolean(flags & CONTINUED) === open.length > 0;
    if (!isInOrder || ended || pageEnd > page.length) return null;

    let piece = bodyAt;
    for (const size of sizes) {
      open.push(page.subarray(piece, piece + size));
      piece += size;
      if (size === 255) continue;
      packets.push(Buffer.concat(open));
      open = [];
    }
    const time = page.readBigUInt64LE(6);
    if (time !== NO_GRANULE) granule = Math.max(granule, Number(time));
    ended = (flags & END_OF_STREAM) !== 0;
    at += pageEnd;
  }
  return at === bytes.length && open.length === 0 ? { packets, granule, ended } : null;
}

export function opusChunkSeconds(bytes: Buffer): ChunkMeasure {
  const stream = readPages(bytes);
  const [head, tags, ...sound] = stream?.packets ?? [];
  const isOpus = head && head.length >= 19 && startsWith(head, 'OpusHead') && head[9] === 1;
  if (!stream || !isOpus || !tags || !startsWith(tags, 'OpusTags')) return UNKNOWN;
  // ffmpeg omits the end mark only when there was no sound to write.
  if (!stream.ended && sound.length > 0) return UNKNOWN;

  let samples = 0;
  let lastSamples = 0;
  for (const packet of sound) {
    const count = packetSamples(packet);
    if (count === null) return UNKNOWN;
    samples += count;
    lastSamples = count;
  }
  const preSkip = head.readUInt16LE(10);
  const secondsTo = (sample: number) => Math.max(0, sample - preSkip) / (SAMPLES_PER_MS * 1000);
  const seconds = secondsTo(stream.granule);
  const endsInLastPacket = samples - lastSamples < stream.granule && stream.granule <= samples;
  if (endsInLastPacket && seconds > 0 && seconds <= SERVER_MAX_CHUNK_SEC) {
    return { audioSeconds: seconds, timeMismatch: false };
  }
  const audioSeconds = secondsTo(samples);
  return { audioSeconds, timeMismatch: audioSeconds >= SILENT_CHUNK_SEC };
}
