import { closeSync, constants, fstatSync, openSync, readSync } from 'node:fs';

/** Reads a part of a file. Returns fewer bytes when the file ends earlier. */
export type ReadPart = (from: number, length: number) => Buffer;

/** Lets `look` read parts of a regular file. Null for anything else, and when opening, reading or `look` fails. */
export function readParts<Result>(path: string, look: (read: ReadPart) => Result): Result | null {
  let file: number | undefined;
  try {
    // Without this flag, opening a pipe would block until someone writes to it.
    const opened = openSync(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0));
    file = opened;
    if (!fstatSync(opened).isFile()) return null;
    return look((from, length) => {
      const bytes = Buffer.allocUnsafe(length);
      return bytes.subarray(0, readSync(opened, bytes, 0, length, from));
    });
  } catch {
    return null;
  } finally {
    if (file !== undefined) closeSync(file);
  }
}

/** Whether the bytes contain the given letters at a position. */
export const hasLetters = (bytes: Buffer, letters: string, at = 0): boolean =>
  bytes.toString('latin1', at, at + letters.length) === letters;
