/** Copies a video into the source library: it is read once, written under a temporary name, and then renamed. */
import { createHash, randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import type { FileHandle } from 'node:fs/promises';
import { copyFile, lstat, open, readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { hashFileWith } from '#kit/hash-file.ts';
import { rm } from '#kit/patient-files.ts';
import { mp4AtomOrderOf, mp4BoxesCompleteOf } from '#media/mp4-boxes.ts';
import { type IndexMove, planIndexMove } from '#media/mp4-index.ts';
import { isCopyName, isSideCopyName } from './source-names.ts';

const CHUNK_BYTES = 1024 * 1024;
const SIDE_COPY_MAX_AGE_MS = 60 * 60_000;

export const stagedSourceName = (): string => `.incoming-${process.pid}-${randomUUID()}.part`;

/**
 * Copies a video to a new path and returns its SHA-256. A file system that can clone files does so without writing.
 * Otherwise the copy is written while the digest is computed, and its index is moved to the beginning. A failure leaves
 * no file behind. `onRead` is called with the number of bytes read.
 */
export async function hashAndStage(
  source: string,
  staged: string,
  signal?: AbortSignal,
  onRead?: (bytes: number) => void,
): Promise<string> {
  const move = await planIndexMove(source);
  try {
    const isCloned = !move && (await clone(source, staged));
    return await (isCloned
      ? hashFileWith('sha256', source, signal, onRead)
      : copyHashed(source, staged, move, signal, onRead));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') await rm(staged, { force: true });
    throw error;
  }
}

function clone(source: string, target: string): Promise<boolean> {
  return copyFile(source, target, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE_FORCE).then(
    () => true,
    () => false,
  );
}

async function copyHashed(
  source: string,
  target: string,
  move: IndexMove | null,
  signal?: AbortSignal,
  onRead?: (bytes: number) => void,
): Promise<string> {
  const stretches = move?.stretches ?? [{ start: 0, end: Number.POSITIVE_INFINITY, by: 0 }];
  const hash = createHash('sha256');
  const input = await open(source);
  try {
    const output = await open(target, 'wx');
    try {
      if (move) await writeAll(output, move.index.bytes, move.index.offset);
      let next = Buffer.allocUnsafe(CHUNK_BYTES);
      let spare = Buffer.allocUnsafe(CHUNK_BYTES);
      let offset = 0;
      let read = await input.read(next, 0, CHUNK_BYTES, offset);
      while (read.bytesRead > 0) {
        signal?.throwIfAborted();
        const chunk = next.subarray(0, read.bytesRead);
        const writes = stretches.map(({ start, end, by }) => {
          const from = Math.max(start, offset);
          const to = Math.min(end, offset + chunk.length);
          return from < to && writeAll(output, chunk.subarray(from - offset, to - offset), from + by);
        });
        offset += chunk.length;
        [next, spare] = [spare, next];
        // The next part is read, and the last one written, while the digest of this one is computed.
        const reading = input.read(next, 0, CHUNK_BYTES, offset);
        hash.update(chunk);
        [read] = await Promise.all([reading, ...writes]);
        onRead?.(offset);
      }
      await output.datasync();
    } finally {
      await output.close();
    }
  } finally {
    await input.close();
  }
  return hash.digest('hex');
}

/**
 * Writes until all bytes are written. A disk that becomes full writes only a part, and reports the error at the next
 * write.
 */
async function writeAll(file: FileHandle, bytes: Buffer, position: number): Promise<void> {
  for (let done = 0; done < bytes.length; ) {
    const { bytesWritten } = await file.write(bytes, done, bytes.length - done, position + done);
    done += bytesWritten;
  }
}

/**
 * Whether the file with a copy's name is really that copy. Its size may differ from the source's only if it was
 * rewritten with its index at the beginning, which happens to complete files only.
 */
export async function isCopyUsable(copyPath: string, sourceSize: number): Promise<boolean> {
  const copy = await stat(copyPath).catch(() => null);
  if (!copy?.isFile() || copy.size === 0) return false;
  if (copy.size === sourceSize) return true;
  const order = await mp4AtomOrderOf(copyPath);
  const [index, pictures] = [order.indexOf('moov'), order.indexOf('mdat')];
  return index !== -1 && index < pictures && (await mp4BoxesCompleteOf(copyPath));
}

/**
 * Whether the library has a copy of the same size. It is then most likely the same video, which needn't be copied
 * again.
 */
export async function hasCopyOfSize(dir: string, size: number, extension: string): Promise<boolean> {
  const names = await readdir(dir).catch(() => []);
  return names.some((name) => isCopyName(name) && name.endsWith(`-${size}${extension}`));
}

/** Deletes files that interrupted imports left behind, once at the start. Returns how many. */
export async function sweepSideCopies(dir: string, now = Date.now()): Promise<number> {
  const names = (await readdir(dir).catch(() => [])).filter(isSideCopyName);
  const removed = await Promise.all(
    names.map(async (name) => {
      try {
        const entry = await lstat(join(dir, name));
        if (!entry.isFile() || now - entry.mtimeMs < SIDE_COPY_MAX_AGE_MS) return false;
        await rm(join(dir, name));
        return true;
      } catch {
        return false;
      }
    }),
  );
  return removed.filter(Boolean).length;
}
