import { createHash } from 'node:crypto';
import { open } from 'node:fs/promises';

/** Large enough to read a long file quickly, and small enough not to block other work between two steps. */
const CHUNK_BYTES = 1024 * 1024;

/** The digest of a whole file in lower-case hexadecimal digits. `onRead` is told how many bytes have been read. */
export async function hashFileWith(
  algorithm: 'sha1' | 'sha256' | 'sha512',
  path: string,
  signal?: AbortSignal,
  onRead?: (bytes: number) => void,
): Promise<string> {
  const hash = createHash(algorithm);
  // All steps share one buffer. The pieces of a stream would use much memory until they are garbage-collected.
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
