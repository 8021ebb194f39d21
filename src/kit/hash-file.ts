import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';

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
  const chunks = createReadStream(path, { highWaterMark: CHUNK_BYTES, signal });
  for await (const chunk of chunks) {
    hash.update(chunk);
    onRead?.(chunks.bytesRead);
  }
  return hash.digest('hex');
}
