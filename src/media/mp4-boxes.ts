import type { FileHandle } from 'node:fs/promises';
import { open } from 'node:fs/promises';

const HEAD_BYTES = 8;
const MAX_LISTED = 64;
const MAX_WALKED = 4096;
/** Many times what a stream's description needs. */
const MAX_DESCRIPTION_BYTES = 64 * 1024;

interface BoxHead {
  size: number;
  type: string;
}

/** A box at the top level of a file. */
interface Mp4Box extends BoxHead {
  offset: number;
}

async function bytesAt(file: FileHandle, offset: number): Promise<Buffer | null> {
  const { bytesRead, buffer } = await file.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, offset);
  return bytesRead === HEAD_BYTES ? buffer : null;
}

/** Returns a box's size in bytes, or null for an invalid one. `offset` is the box's place in the file. */
async function boxSizeAt(file: FileHandle, { size }: BoxHead, offset: number, end: number) {
  if (size === 0) return end - offset;
  if (size !== 1) return size < HEAD_BYTES ? null : size;
  const long = Number((await bytesAt(file, offset + HEAD_BYTES))?.readBigUInt64BE(0) ?? 0);
  return long < 2 * HEAD_BYTES || long > Number.MAX_SAFE_INTEGER ? null : long;
}

async function boxHeadAt(file: FileHandle, offset: number): Promise<BoxHead | null> {
  const head = await bytesAt(file, offset);
  return head && { size: head.readUInt32BE(0), type: head.toString('latin1', 4) };
}

/** A box with a 64-bit size ends the list. Later boxes aren't read. */
async function readMp4AtomOrder(file: FileHandle, fileSize: number): Promise<Mp4Box[]> {
  const boxes: Mp4Box[] = [];
  let offset = 0;
  while (boxes.length < MAX_LISTED && offset + HEAD_BYTES <= fileSize) {
    const head = await boxHeadAt(file, offset);
    if (!head) break;
    boxes.push({ ...head, offset });
    if (head.size < HEAD_BYTES) break;
    offset += head.size;
  }
  return boxes;
}

/**
 * Returns where the last box ends, or would end in a complete file. Returns null when the boxes are invalid. The types
 * found are added to `types`.
 */
async function findBoxesEnd(
  file: FileHandle,
  fileSize: number,
  types = new Set<string>(),
): Promise<number | null> {
  let offset = 0;
  for (let walked = 0; walked < MAX_WALKED && offset < fileSize; walked++) {
    const head = await boxHeadAt(file, offset);
    if (!head) return null;
    types.add(head.type);
    const size = await boxSizeAt(file, head, offset, fileSize);
    if (size === null) return null;
    offset += size;
  }
  return offset;
}

async function withMp4File<Result>(
  path: string,
  read: (file: FileHandle, fileSize: number) => Promise<Result>,
  fallback: Result,
): Promise<Result> {
  try {
    const file = await open(path);
    try {
      return await read(file, (await file.stat()).size);
    } finally {
      await file.close();
    }
  } catch {
    return fallback;
  }
}

/** The boxes on the way to the description of a video stream, and how many bytes of their own they begin with. */
const TO_VIDEO_STREAM: Readonly<Record<string, number>> = {
  ...{ moov: 0, trak: 0, mdia: 0, minf: 0, stbl: 0 },
  ...{ stsd: 8, avc1: 78, avc3: 78 },
};

interface BoxContent {
  bytes: Buffer;
  /** Its place in the file. */
  offset: number;
}

/** Returns the first description of an H.264 stream, or null for other files. */
export function h264HeadOf(path: string): Promise<BoxContent | null> {
  let walked = 0;
  const find = async (file: FileHandle, start: number, end: number): Promise<BoxContent | null> => {
    for (let offset = start; offset + HEAD_BYTES <= end; ) {
      if (++walked > MAX_WALKED) return null;
      const head = await boxHeadAt(file, offset);
      const size = head && (await boxSizeAt(file, head, offset, end));
      if (!head || !size) return null;
      const inside = offset + HEAD_BYTES;
      if (head.type === 'avcC' && offset + size <= end) {
        if (size > MAX_DESCRIPTION_BYTES) return null;
        const { buffer } = await file.read(Buffer.alloc(size - HEAD_BYTES), 0, size - HEAD_BYTES, inside);
        return { bytes: buffer, offset: inside };
      }
      const own = TO_VIDEO_STREAM[head.type];
      const found = own === undefined ? null : await find(file, inside + own, offset + size);
      if (found) return found;
      offset += size;
    }
    return null;
  };
  return withMp4File(path, (file, size) => find(file, 0, size), null);
}

/** Returns the file's top-level boxes, or none when it can't be read. */
export function mp4BoxesOf(path: string): Promise<Mp4Box[]> {
  return withMp4File(path, readMp4AtomOrder, []);
}

/** Returns only the types of the boxes. */
export async function mp4AtomOrderOf(path: string): Promise<string[]> {
  return (await mp4BoxesOf(path)).map((box) => box.type);
}

/** Whether the boxes end exactly at the end of the file. A truncated copy fails this test. */
export function mp4BoxesCompleteOf(path: string): Promise<boolean> {
  return withMp4File(path, async (file, size) => (await findBoxesEnd(file, size)) === size, false);
}

/**
 * Returns which share of the file is missing at its end. Returns 0 for files of other kinds, and for fragmented
 * recordings, which are playable up to their last fragment.
 */
export function mp4MissingShareOf(path: string): Promise<number> {
  return withMp4File(
    path,
    async (file, size) => {
      const types = new Set<string>();
      const end = await findBoxesEnd(file, size, types);
      const isJudged = end !== null && types.has('moov') && !types.has('moof');
      return isJudged ? Math.max(0, 1 - size / end) : 0;
    },
    0,
  );
}

/**
 * Whether the file's index comes before the video data. Returns true when unsure, so that no file is rewritten
 * needlessly.
 */
export async function isFastStartMp4(path: string): Promise<boolean> {
  const order = await mp4AtomOrderOf(path);
  const index = order.indexOf('moov');
  const pictures = order.indexOf('mdat');
  return index === -1 || pictures === -1 || index < pictures;
}
