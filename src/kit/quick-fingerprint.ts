import { createHash } from 'node:crypto';
import { open } from 'node:fs/promises';

const END_BYTES = 1024 * 1024;

/** Identifies a file without reading all of it: its size, a colon, and the SHA-256 of its first and last MiB. */
export async function quickFingerprint(path: string): Promise<string> {
  const file = await open(path, 'r');
  try {
    const { size } = await file.stat();
    const hash = createHash('sha256');
    const isSmall = size <= 2 * END_BYTES;
    const buffer = Buffer.alloc(isSmall ? size : END_BYTES);
    for (const position of isSmall ? [0] : [0, size - END_BYTES]) {
      const { bytesRead } = await file.read(buffer, 0, buffer.length, position);
      hash.update(buffer.subarray(0, bytesRead));
    }
    return `${size}:${hash.digest('hex')}`;
  } finally {
    await file.close();
  }
}
