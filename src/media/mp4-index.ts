/**
 * Plans how to copy an MP4 or QuickTime file with its index in front of the video data, so that playback can start with
 * the first bytes. Nothing else changes, and the copy is as long as the original.
 */
import { open } from 'node:fs/promises';
import { mp4BoxesOf } from './mp4-boxes.ts';

/** A part of the file, and by how many bytes it moves in the copy. The last part has no end. */
interface MovedStretch {
  start: number;
  end: number;
  by: number;
}

export interface IndexMove {
  /** All parts of the file except the index. */
  stretches: MovedStretch[];
  index: { bytes: Buffer; offset: number };
}

const HEAD_BYTES = 8;
const MAX_INDEX_BYTES = 256 * 1024 * 1024;
const MAX_UINT32 = 2 ** 32 - 1;

/** Boxes that contain the tables with the positions of video and sound data. */
const ON_THE_WAY = ['trak', 'mdia', 'minf', 'stbl'];
/** Boxes that hold positions in other forms or hide them. Files with one of them are left unchanged. */
const UNMOVABLE = ['cmov', 'mvex', 'saio'];

/** Returns null when the index is in front already, and for unsupported forms of files. */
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

/** Adjusts all positions in the part that moves. Returns false when this can't be done reliably. */
function movePlaces(boxes: Buffer, pushed: MovedStretch): boolean {
  for (let offset = 0; offset + HEAD_BYTES <= boxes.length; ) {
    const size = boxes.readUInt32BE(offset);
    const type = boxes.toString('latin1', offset + 4, offset + HEAD_BYTES);
    // QuickTime may end a list of boxes with four or more zero bytes.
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
