// Downloads a church's own mark once from the sign-in service's public storage, without a token, and keeps it as a
// file.
import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { httpCall } from '#server/http-call.ts';

export const MARK_BUCKET_PATH = '/storage/v1/object/public/orlenta-church-marks/';
export const MARK_FOLDER = 'church';

const MAX_MARK_BYTES = 2 * 1024 * 1024;
const TIMEOUT_MS = 15_000;
const PNG_SIGNATURE = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a];

function isChurchMarkUrl(value: string, supabaseUrl: string): boolean {
  if (
    value.length > 2048 ||
    /%2f|%5c|\\/i.test(value) ||
    ![value, supabaseUrl].every((url) => URL.canParse(url))
  )
    return false;
  const { protocol, username, password, pathname, origin } = new URL(value);
  const isInBucket = pathname.startsWith(MARK_BUCKET_PATH) && pathname !== MARK_BUCKET_PATH;
  return (
    protocol === 'https:' && !username && !password && isInBucket && origin === new URL(supabaseUrl).origin
  );
}

interface MarkCacheOptions {
  dir: string;
  supabaseUrl: string;
  fetchImpl?: typeof fetch;
}

export function createChurchMarkCache({ dir, supabaseUrl, fetchImpl = fetch }: MarkCacheOptions) {
  const downloads = new Map<string, Promise<string | null>>();

  async function download(url: string): Promise<string | null> {
    const file = join(dir, `mark-${createHash('sha256').update(url).digest('hex')}.png`);
    const limits = { timeoutMs: TIMEOUT_MS, maxBytes: MAX_MARK_BYTES, raw: true };
    const answer = await httpCall(fetchImpl, url, { redirect: 'manual' }, limits);
    if (answer.kind === 'ok' && PNG_SIGNATURE.every((byte, at) => answer.bytes[at] === byte)) {
      await mkdir(dir, { recursive: true })
        .then(() => replaceFile(file, answer.bytes))
        .catch(() => {});
    }
    // A copy from an earlier run is still valid.
    if (existsSync(file)) return file;
    downloads.delete(url);
    return null;
  }

  return {
    /** Returns the file's path, or null for an address of another service and when the download failed. */
    async save(url: string): Promise<string | null> {
      if (!isChurchMarkUrl(url, supabaseUrl)) return null;
      if (!downloads.has(url)) downloads.set(url, download(url));
      return downloads.get(url)!;
    },
  };
}
