import { constants } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import { isAbsolute } from 'node:path';

const PATH_LENGTH_MAX = 4096;
/** Refuses links, and doesn't block on a pipe. Windows has neither flag. */
const OPEN_FLAGS = constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0);

/**
 * Reads a regular, non-empty file whose path comes from outside. Returns its bytes or the reason for a failure, and
 * never throws.
 */
export async function readPlainFile(path: unknown, max: number): Promise<Buffer | 'size' | 'failed'> {
  if (typeof path !== 'string' || !isAbsolute(path) || path.length > PATH_LENGTH_MAX) return 'failed';
  let file: FileHandle | undefined;
  try {
    file = await open(path, OPEN_FLAGS);
    const info = await file.stat();
    if (!info.isFile() || info.size === 0) return 'failed';
    if (info.size > max) return 'size';
    const bytes = await file.readFile();
    return bytes.length > max ? 'size' : bytes;
  } catch {
    return 'failed';
  } finally {
    await file?.close().catch(() => {});
  }
}
