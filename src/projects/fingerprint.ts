import { createHash } from 'node:crypto';
import { open } from 'node:fs/promises';

const HEAD_BYTES = 1024 * 1024;

/**
 * Identifies a video file by 40 hexadecimal digits without reading all of it. They are made from its size, its
 * modification time and its first MiB. Data that is derived from a source is stored under them. Throws when the file
 * can't be read.
 */
export async function fingerprintFile(path: string): Promise<string> {
  const file = await open(path);
  try {
    const { size, mtimeMs } = await file.stat();
    const hash = createHash('sha1').update(`${size}:${mtimeMs}:`);
    const { bytesRead, buffer } = await file.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0);
    return hash.update(buffer.subarray(0, bytesRead)).digest('hex');
  } finally {
    await file.close();
  }
}
