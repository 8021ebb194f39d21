import { createHash } from 'node:crypto';
import { open } from 'node:fs/promises';

/** Large enough that a long file isn't slowed down by its many steps, small enough that none holds up the rest. */
const CHUNK_BYTES = 1024 * 1024;

/** The digest of a whole file in lower-case hexadecimal digits. `onRead` hears how many bytes have been read. */
export async function hashFileWith(
  algorithm: 'sha1' | 'sha256' | 'sha512',
  path: string,
  signal?: AbortSignal,
  onRead?: (bytes: number) => void,
): Promise<string> {
  const hash = createHash(algorithm);
  // One buffer for all steps: a stream's pieces would pile up by the dozen until they are collected.
  const chunk = Buffer.allocUnsafe(CHUNK_BYTES);
  const file = await open(path);
  try {
    for (let total = 0; ; ) {
      signal?.throwIfAborted();
      const { bytesRead } = await file.read(chunk, 0, CHUNK_BYTES, null);
      if (bytesRead === 0) return hash.digest('hex');
      hash.update(chunk.subarray(0, bytesRead));
      total += bytesRead;
      onRead?.(total);
    }
  } finally {
    await file.close();
  }
}
