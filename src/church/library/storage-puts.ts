// Uploads files directly to the storage, using links that the server has signed.
import { open, readFile } from 'node:fs/promises';
import { withTimeLimit } from '#kit/time-limit.ts';
import { uploadRequest } from '#server/object-store.ts';
import type { MultipartTarget } from '../hub/server/records.ts';

const PART_TRIES = 3;
/** How long the storage may take nothing. */
const STALL_MS = 60_000;

/** `onSent` receives the number of bytes after each part or file. */
export function createStoragePuts(
  fetchImpl: typeof fetch,
  stop: AbortSignal,
  onSent: (bytes: number) => void,
) {
  /** Returns the ETag. A part of a file, which has no type, counts as received only when it has one. */
  async function putBytes(url: string, body: Uint8Array<ArrayBuffer>, type?: string): Promise<string | null> {
    for (let tries = 0; tries < PART_TRIES; tries += 1) {
      stop.throwIfAborted();
      const response = await withTimeLimit(STALL_MS, stop, async (signal, restart) => {
        const request = uploadRequest(body, body.length, restart);
        const headers = { ...request.headers, ...(type && { 'content-type': type }) };
        const answered = await fetchImpl(url, { ...request, headers, signal });
        await answered.body?.cancel();
        return answered;
      }).catch(() => null);
      const etag = response?.headers.get('etag') ?? null;
      if (!response?.ok || !(type || etag)) continue;
      onSent(body.length);
      return etag;
    }
    throw new Error('the storage did not take a file');
  }

  return {
    putSmall: async (path: string, url: string, type: string) => putBytes(url, await readFile(path), type),

    /** Only one part is in memory at a time. */
    async putMultipart(path: string, size: number, { partBytes, parts }: MultipartTarget) {
      if (Math.ceil(size / partBytes) !== parts.length) throw new Error('the links do not fit the file');
      const file = await open(path);
      try {
        const sent = [];
        for (const { partNumber, url } of parts) {
          const offset = (partNumber - 1) * partBytes;
          const bytes = Buffer.allocUnsafe(Math.min(partBytes, size - offset));
          const { bytesRead } = await file.read(bytes, 0, bytes.length, offset);
          if (bytesRead < bytes.length) throw new Error('the file has become shorter');
          sent.push({ partNumber, etag: await putBytes(url, bytes) });
        }
        return sent;
      } finally {
        await file.close();
      }
    },
  };
}
