import { lstat } from 'node:fs/promises';
import { isAbsolute } from 'node:path';

const MAX_PATH = 4096;

/** Whether a dropped file may be read by the path from the page. It must be a file with content and no link. */
export async function droppedPathOk(path: unknown): Promise<boolean> {
  if (typeof path !== 'string' || path.length > MAX_PATH || path.includes('\0')) return false;
  if (!isAbsolute(path) || path.split(/[/\\]/).includes('..')) return false;
  const entry = await lstat(path).catch(() => null);
  return entry?.isFile() === true && entry.size > 0;
}
