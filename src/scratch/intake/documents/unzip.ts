/**
 * Extracts a few named entries from an untrusted zip file. Nothing is written to disk, and the sizes that the file
 * states aren't trusted.
 */
import { promisify } from 'node:util';
import { inflateRaw } from 'node:zlib';

const ZIP_ENTRY_MAX = 10 * 2 ** 20;
const ZIP_TOTAL_MAX = 30 * 2 ** 20;
const ZIP_ENTRIES_MAX = 2000;
const NAME_MAX = 512;

const END = { signature: 0x06054b50, bytes: 22, commentMax: 65_535 };
const RECORD = { signature: 0x02014b50, bytes: 46 };
const LOCAL = { signature: 0x04034b50, bytes: 30 };
const FLAGS = { encrypted: 0x1, utf8: 0x800 };
const METHODS = { stored: 0, deflated: 8 };

type ZipFailure = 'size' | 'failed';

interface Entry {
  name: string;
  flags: number;
  method: number;
  packedSize: number;
  size: number;
  localOffset: number;
}

const inflate = promisify(inflateRaw);

const safeEntryName = (name: string) =>
  name !== '' &&
  name.length <= NAME_MAX &&
  !/^\/|[\\\0]/.test(name) &&
  !name.split('/').some((part) => part === '.' || part === '..');

function endRecordOf(zip: Buffer): number | null {
  const last = zip.length - END.bytes;
  for (let at = last; at >= Math.max(0, last - END.commentMax); at -= 1) {
    if (zip.readUInt32LE(at) === END.signature) return at;
  }
  return null;
}

function directoryOf(zip: Buffer): Entry[] | ZipFailure {
  const end = endRecordOf(zip);
  if (end === null) return 'failed';
  const count = zip.readUInt16LE(end + 10);
  if (count > ZIP_ENTRIES_MAX) return 'size';
  let at = zip.readUInt32LE(end + 16);
  if (at + zip.readUInt32LE(end + 12) > zip.length) return 'failed';
  const entries: Entry[] = [];
  while (entries.length < count) {
    if (at + RECORD.bytes > zip.length || zip.readUInt32LE(at) !== RECORD.signature) return 'failed';
    const flags = zip.readUInt16LE(at + 8);
    const nameEnd = at + RECORD.bytes + zip.readUInt16LE(at + 28);
    entries.push({
      name: zip.toString(flags & FLAGS.utf8 ? 'utf8' : 'latin1', at + RECORD.bytes, nameEnd),
      flags,
      method: zip.readUInt16LE(at + 10),
      packedSize: zip.readUInt32LE(at + 20),
      size: zip.readUInt32LE(at + 24),
      localOffset: zip.readUInt32LE(at + 42),
    });
    at = nameEnd + zip.readUInt16LE(at + 30) + zip.readUInt16LE(at + 32);
  }
  return entries;
}

function packedDataOf(zip: Buffer, { localOffset: at, packedSize }: Entry): Buffer | null {
  if (at + LOCAL.bytes > zip.length || zip.readUInt32LE(at) !== LOCAL.signature) return null;
  const start = at + LOCAL.bytes + zip.readUInt16LE(at + 26) + zip.readUInt16LE(at + 28);
  return start + packedSize > zip.length ? null : zip.subarray(start, start + packedSize);
}

const inflateWithin = (packed: Buffer, room: number): Promise<Buffer | ZipFailure> =>
  inflate(packed, { maxOutputLength: room + 1 }).catch((error: NodeJS.ErrnoException) =>
    error.code === 'ERR_BUFFER_TOO_LARGE' ? 'size' : 'failed',
  );

/** Skips entries that are encrypted or use a rare compression method. Zip64 files aren't supported. */
export async function unzipWithReason(
  zip: Buffer,
  wanted: (name: string) => boolean,
): Promise<{ entries: Map<string, Buffer> } | { reason: ZipFailure }> {
  const directory = directoryOf(zip);
  if (typeof directory === 'string') return { reason: directory };
  const entries = new Map<string, Buffer>();
  let total = 0;
  let packedTotal = 0;
  for (const entry of directory) {
    const { name, flags, method } = entry;
    if (!safeEntryName(name) || name.endsWith('/') || !wanted(name) || flags & FLAGS.encrypted) continue;
    const room = Math.min(ZIP_ENTRY_MAX, ZIP_TOTAL_MAX - total);
    if (entry.size > room) return { reason: 'size' };
    const packed = packedDataOf(zip, entry);
    if (!packed) return { reason: 'failed' };
    // Entries may refer to the same data. Without this limit, it could be unpacked two thousand times.
    packedTotal += packed.length;
    if (packedTotal > zip.length) return { reason: 'size' };
    if (method !== METHODS.stored && method !== METHODS.deflated) continue;
    const data = method === METHODS.stored ? packed : await inflateWithin(packed, room);
    if (typeof data === 'string') return { reason: data };
    if (data.length > room) return { reason: 'size' };
    total += data.length;
    entries.set(name, data);
  }
  return { entries };
}
