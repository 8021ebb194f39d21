import { close, open, read } from 'node:fs';

/** Bytes that take the place of a file's own from `offset` on. */
export interface FilePatch {
  offset: number;
  bytes: Buffer;
}

/** Functions for `createReadStream` that read a file as if it had the other bytes. */
export function patchedFile({ offset, bytes }: FilePatch) {
  const readPatched = (
    file: number,
    buffer: Buffer,
    into: number,
    length: number,
    position: number,
    done: (error: NodeJS.ErrnoException | null, bytesRead: number, buffer: Buffer) => void,
  ) =>
    read(file, buffer, into, length, position, (error, bytesRead) => {
      const from = Math.max(offset, position);
      const to = Math.min(offset + bytes.length, position + bytesRead);
      if (from < to) bytes.copy(buffer, into + from - position, from - offset, to - offset);
      done(error, bytesRead, buffer);
    });
  return { open, close, read: readPatched };
}
