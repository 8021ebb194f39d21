import { randomBytes } from 'node:crypto';
import { replaceFile } from '../kit/atomic-file.ts';

/** Replaces a JSON file as a whole. Each write has a temporary name of its own, so two of them never meet. */
export function writeJsonAtomic(path: string, value: unknown, end = ''): Promise<void> {
  const temporaryPath = `${path}.${process.pid}.${randomBytes(6).toString('hex')}.tmp`;
  return replaceFile(path, JSON.stringify(value, null, 2) + end, { temporaryPath });
}
