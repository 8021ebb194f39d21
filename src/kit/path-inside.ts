import { isAbsolute, relative } from 'node:path';

/** Whether a path lies inside a folder. Compares only the texts, so callers must resolve links first. */
export function isPathInside(folder: string, path: string): boolean {
  const way = relative(folder, path);
  return way !== '' && !way.startsWith('..') && !isAbsolute(way);
}
