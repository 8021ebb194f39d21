import { readFileSync } from 'node:fs';
import { mkdtemp, stat, statfs } from 'node:fs/promises';
import { join } from 'node:path';
import { rmdir } from './patient-files.ts';

/** Whether a file or folder exists at the path. One that can't be accessed counts as missing. */
export const fileExists = (path: string): Promise<boolean> =>
  stat(path).then(
    () => true,
    () => false,
  );

/**
 * For reading what somebody then writes over or removes: null stands for a missing file. After any other failure the
 * file may be whole, so that is thrown.
 */
export function unlessMissing(error: NodeJS.ErrnoException): null {
  if (error.code === 'ENOENT' || error.code === 'ENOTDIR') return null;
  throw error;
}

/** Returns the text of a small file for which the same holds. */
export function readUnlessMissing(path: string): string | null {
  try {
    return readFileSync(path, 'utf8');
  } catch (error) {
    return unlessMissing(error as NodeJS.ErrnoException);
  }
}

/** The file's size in bytes; 0 when it is missing or not a regular file. */
export const fileSize = (path: string): Promise<number> =>
  stat(path).then(
    (info) => (info.isFile() ? info.size : 0),
    () => 0,
  );

/**
 * Rejects when nothing can be created in the folder. Windows and macOS can protect a folder from an application although
 * its rights allow writing, so only a trial tells.
 */
export async function tryWritingInto(dir: string): Promise<void> {
  await rmdir(await mkdtemp(join(dir, '.qx-try-')));
}

/**
 * The free space on the disk, or infinity when the file system doesn't report it. A full disk then only shows in a
 * failed write.
 */
export function freeBytesOf(dir: string): Promise<number> {
  return statfs(dir).then(
    ({ bavail, bsize }) => bavail * bsize,
    () => Number.POSITIVE_INFINITY,
  );
}

export const isFile = (path: string): Promise<boolean> =>
  stat(path).then(
    (info) => info.isFile(),
    () => false,
  );
