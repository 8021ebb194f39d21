import { isAbsolute, relative } from 'node:path';

/** Whether a path lies strictly inside a folder. Compares the texts alone: links are the caller's to resolve. */
export function isPathInside(folder: string, path: string): boolean {
  const way = relative(folder, path);
  return way !== '' && !way.startsWith('..') && !isAbsolute(way);
}
