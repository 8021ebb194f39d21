import { stat } from 'node:fs/promises';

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
