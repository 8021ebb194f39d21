// Downloads the archive of a release and unpacks it into a folder.
import { createHash } from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { pipeline } from 'node:stream/promises';
import { createGunzip } from 'node:zlib';
import { extract, type ReadEntry } from 'tar';
import type { Release } from './feed.ts';

/**
 * The content of a response. The stream fails when it has more than `maxBytes`, or when nothing arrives for `stallMs`.
 */
export async function* bodyOf(url: string, maxBytes: number, stallMs: number): AsyncGenerator<Uint8Array> {
  const hand = new AbortController();
  const timer = setTimeout(() => hand.abort(), stallMs);
  const broken = (cause: unknown): never => {
    throw new Error('network failure', { cause });
  };
  try {
    const response = await fetch(url, { signal: hand.signal }).catch(broken);
    if (!response.ok || !response.body) throw new Error(`the feed answered ${response.status}`);
    const reader = response.body.getReader();
    for (let room = maxBytes; ; ) {
      timer.refresh();
      const { done, value } = await reader.read().catch(broken);
      if (done) return;
      room -= value.length;
      if (room < 0) throw new Error('integrity: the file is longer than it may be');
      yield value;
    }
  } finally {
    clearTimeout(timer);
    hand.abort();
  }
}

/** Saves the archive. Throws when its size or digest differs from that of the release. */
export async function saveArchive(
  body: AsyncIterable<Uint8Array>,
  path: string,
  { size, sha512 }: Release,
  onReceived: (bytes: number) => void,
): Promise<void> {
  const hash = createHash('sha512');
  let received = 0;
  async function* measured() {
    for await (const chunk of body) {
      hash.update(chunk);
      received += chunk.length;
      onReceived(received);
      yield chunk;
    }
  }
  await pipeline(measured, createWriteStream(path));
  if (received !== size || hash.digest('hex') !== sha512)
    throw new Error('the sha512 of the archive is wrong');
}

/**
 * Whether an archive's entry is a regular file or folder inside the target. Our archives contain nothing else, so links
 * and paths to the outside are refused.
 */
const isPlain = (path: string, type: string) =>
  (type === 'File' || type === 'Directory') && !/^\/|[\\:]|(^|\/)\.\.(\/|$)/.test(path);

/** Unpacks the content of the archive's single top folder into `folder`. */
export async function unpackArchive(path: string, folder: string): Promise<void> {
  let failure: Error | undefined;
  const unpack = extract({
    cwd: folder,
    strip: 1,
    preserveOwner: false,
    filter(name, entry) {
      if (!isPlain(name, (entry as ReadEntry).type))
        failure ??= new Error('integrity: the archive has a stray entry');
      return !failure;
    },
    // The error is thrown at the end, so that nothing is still being written when the caller deletes the folder.
    onwarn(code, message, details) {
      failure ??= Object.assign(new Error(message), { code: (details as { code?: string }).code ?? code });
    },
  });
  const closed = new Promise((done, failed) => unpack.on('close', done).on('error', failed));
  // Node's own gunzip runs outside the event loop, while that of the tar package would block it.
  await Promise.all([closed, pipeline(createReadStream(path), createGunzip(), unpack)]);
  if (failure) throw failure;
}
