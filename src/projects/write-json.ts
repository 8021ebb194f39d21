import { replaceFile } from '#kit/atomic-file.ts';

/** Replaces a whole JSON file. */
export function writeJsonAtomic(path: string, value: unknown, end = ''): Promise<void> {
  return replaceFile(path, JSON.stringify(value, null, 2) + end);
}
