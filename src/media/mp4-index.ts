/**
 * Works out how to copy an MP4 or QuickTime file with its index in front of the pictures, so that a player can start
 * from the first bytes. Nothing else changes, and the copy is as long as the file.
 */
import { open } from 'node:fs/promises';
import { mp4BoxesOf } from './mp4-boxes.ts';

/** A stretch of the file, and how far behind its old place it stands in the copy. The last one has no end. */
interface MovedStretch {
  start: number;
  end: number;
  by: number;
}

export interface IndexMove {
  /** Everything but the index itself. */
  stretches: MovedStretch[];
  index: { bytes: Buffer; offset: number };
}

const HEAD_BYTES = 8;
const MAX_INDEX_BYTES = 256 * 1024 * 1024;
const MAX_UINT32 = 2 ** 32 - 1;

/** The boxes on the way to the tables that say where the pictures and sounds lie. */
const ON_THE_WAY = ['trak', 'mdia', 'minf', 'stbl'];
/** These hold places of other kinds, or hide them. */
const UNMOVABLE = ['cmov', 'mvex', 'saio'];

/** Null for a file that has its index in front already, and for one of a form that isn't known well enough. */
export async function planIndexMove(path: string): Promise<IndexMove | null> {
  const boxes = await mp4BoxesOf(path);
  const moov = boxes.find((box) => box.type === 'moov');
  const mdat = boxes.find((box) => box.type === 'mdat');
  if (!moov || !mdat || moov.offset < mdat.offset || moov.size > MAX_INDEX_BYTES) return null;

  const bytes = Buffer.alloc(moov.size);
  const file = await open(path);
  try {
    if ((await file.read(bytes, 0, moov.size, moov.offset)).bytesRead < moov.size) return null;
  } finally {
    await file.close();
  }
  const pushed = { start: mdat.offset, end: moov.offset, by: moov.size };
  if (!movePlaces(bytes.subarray(HEAD_BYTES), pushed)) return null;
  return {
    stretches: [
      { start: 0, end: mdat.offset, by: 0 },
      pushed,
      { start: moov.offset + moov.size, end: Number.POSITIVE_INFINITY, by: 0 },
    ],
    index: { bytes, offset: mdat.offset },
  };
}

/** Corrects every place inside the stretch that moves. Answers false when that can't be done for sure. */
function movePlaces(boxes: Buffer, pushed: MovedStretch): boolean {
  for (let offset = 0; offset + HEAD_BYTES <= boxes.length; ) {
    const size = boxes.readUInt32BE(offset);
    const type = boxes.toString('latin1', offset + 4, offset + HEAD_BYTES);
    // QuickTime may end a list of boxes with four zero bytes and more.
    if (size === 0) break;
    if (size < HEAD_BYTES || offset + size > boxes.length || UNMOVABLE.includes(type)) return false;
    const body = boxes.subarray(offset + HEAD_BYTES, offset + size);
    if (ON_THE_WAY.includes(type) && !movePlaces(body, pushed)) return false;
    if (type === 'stco' && !moveTable(body, 4, pushed)) return false;
    if (type === 'co64' && !moveTable(body, 8, pushed)) return false;
    offset += size;
  }
  return true;
}

function moveTable(table: Buffer, bytesEach: 4 | 8, { start, end, by }: MovedStretch): boolean {
  if (table.length < 8) return false;
  const count = table.readUInt32BE(4);
  if (8 + count * bytesEach > table.length) return false;
  for (let entry = 0; entry < count; entry++) {
    const at = 8 + entry * bytesEach;
    const place = bytesEach === 4 ? table.readUInt32BE(at) : Number(table.readBigUInt64BE(at));
    if (place < start || place >= end) continue;
    if (bytesEach === 8) table.writeBigUInt64BE(BigInt(place + by), at);
    else if (place + by > MAX_UINT32) return false;
    else table.writeUInt32BE(place + by, at);
  }
  return true;
}
