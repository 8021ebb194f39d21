import { stat, statfs } from 'node:fs/promises';

/** Whether anything lies at a path. What can't be looked at counts as missing. */
export const fileExists = (path: string): Promise<boolean> =>
  stat(path).then(
    () => true,
    () => false,
  );

/** In bytes; 0 for what is missing or no file. */
export const fileSize = (path: string): Promise<number> =>
  stat(path).then(
    (info) => (info.isFile() ? info.size : 0),
    () => 0,
  );

/** Without limit where the file system doesn't tell: a full disk then shows when writing. */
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
