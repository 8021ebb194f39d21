import { readFileSync } from 'node:fs';
import { replacePrivateFileSync } from '#kit/atomic-file.ts';
import { asRecord } from '#shared/record.ts';
import { jsonOf } from './http-call.ts';

/** Reads a small file; null when that fails. */
export function readSmallFile(path: string): Buffer | null {
  try {
    return readFileSync(path);
  } catch {
    return null;
  }
}

/** Reads a small JSON file. One that is missing or damaged gives an empty record. */
export const readSmallRecord = (path: string) => asRecord(jsonOf(readSmallFile(path))) ?? {};

/** Writes a small file. Returns whether that succeeded. */
export function writeSmallFile(
  path: string,
  text: string,
  temporaryPath = `${path}.${process.pid}.tmp`,
): boolean {
  try {
    replacePrivateFileSync(path, text, temporaryPath);
    return true;
  } catch {
    return false;
  }
}
