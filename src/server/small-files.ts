import { readFileSync } from 'node:fs';
import { replacePrivateFileSync } from '#kit/atomic-file.ts';
import { asRecord } from '#shared/record.ts';
import { jsonOf } from './http-call.ts';

/** Null when it can't be read. */
export function readSmallFile(path: string): Buffer | null {
  try {
    return readFileSync(path);
  } catch {
    return null;
  }
}

/** A file that is missing or broken has no fields. */
export const readSmallRecord = (path: string) => asRecord(jsonOf(readSmallFile(path))) ?? {};

/** Answers whether it is written. */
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
