/**
 * Adds a video to the library. The file is read once to check, hash and copy it into a temporary file. It gets its name
 * only by a rename, so an incomplete file never has a valid name.
 */
import { createHash, randomBytes } from 'node:crypto';
import { lstatSync, readdirSync } from 'node:fs';
import { type FileHandle, mkdir, open } from 'node:fs/promises';
import { join } from 'node:path';
import { fileSize } from '#kit/file-facts.ts';
import { rename, rm, rmSync } from '#kit/patient-files.ts';
import { hasLetters, readParts } from '#kit/read-parts.ts';
import { failed } from '#shared/answer.ts';
import { sourceFileStats } from '../source-path.ts';
import { contentName, ENTRIES, extensionOf } from './file-kinds.ts';
import type { HiddenList } from './hidden-list.ts';
import { markAddedNow, slotOf } from './on-disk.ts';
import type { Refusal } from './types.ts';

export type OnVideoProgress = (progress: { done: number; total: number }) => void;

interface PreparedVideo {
  ok: true;
  /** The final file name. */
  file: string;
  tmpPath: string;
}

/** `created` is false when an identical video existed already. */
export type PlacedVideo = { ok: true; file: string; path: string; created: boolean };

/**
 * Larger chunks make fewer steps, which keeps the copy fast on a busy machine. Hashing one chunk blocks the core for a
 * few milliseconds.
 */
const VIDEO_READ_CHUNK = 4 * 1024 * 1024;
/** After this many bytes the data is flushed to disk, so that little is left to wait for at the end. */
const FLUSH_BYTES = 16 * VIDEO_READ_CHUNK;
const PROGRESS_MS = 200;
const VIDEO_TMP_NAME = /^\.incoming-(\d+)-[0-9a-f]{12}\.(?:mp4|mov|m4v|webm)\.tmp$/;
const VIDEO_TMP_MAX_AGE_MS = 24 * 3_600_000;
const STALE_TAIL_BYTES = 64 * 1024;

const randomDigits = () => randomBytes(6).toString('hex');

export const isWebm = (head: Buffer) => hasLetters(head, '\x1a\x45\xdf\xa3');
export const isMp4 = (head: Buffer) => hasLetters(head, 'ftyp', 4);

/** Carries the reason of an import's failure. */
class Refused extends Error {}
const refuse = (reason: string) => (): never => {
  throw new Refused(reason);
};

/** Returns the SHA-1. The next chunk is read while the current one is hashed and written. */
async function copyAndHash(
  from: FileHandle,
  to: FileHandle,
  extension: string,
  onCopied: (bytes: number) => void,
): Promise<string> {
  const hash = createHash('sha1');
  const buffers = [Buffer.allocUnsafe(VIDEO_READ_CHUNK), Buffer.allocUnsafe(VIDEO_READ_CHUNK)];
  const read = (buffer: Buffer) =>
    from.read(buffer).then(({ bytesRead }) => buffer.subarray(0, bytesRead), refuse('unreadable'));

  let chunk = await read(buffers[0]!);
  if (!(extension === '.webm' ? isWebm : isMp4)(chunk)) throw new Refused('unsupported');
  let [done, flushed] = [0, 0];
  let flushing = Promise.resolve(true);
  const flush = () =>
    flushing.then((isSound) =>
      to.datasync().then(
        () => isSound,
        () => false,
      ),
    );
  while (chunk.length > 0) {
    done += chunk.length;
    if (done > ENTRIES.videos.maxBytes) throw new Refused('too-large');
    const both = Promise.all([read(buffers.reverse()[0]!), to.writeFile(chunk)]);
    hash.update(chunk);
    [chunk] = await both;
    onCopied(done);
    if (done - flushed >= FLUSH_BYTES) [flushed, flushing] = [done, flush()];
  }
  if (!(await flush())) throw new Refused('unwritable');
  return hash.digest('hex');
}

/**
 * Whether the present file differs from the new one, although both have the same name. A file that can't be compared
 * counts as equal.
 */
async function isStaleVideo(present: string, fresh: string): Promise<boolean> {
  const size = await fileSize(fresh);
  const from = Math.max(0, size - STALE_TAIL_BYTES);
  // Reads one extra byte, so that a longer file counts as different.
  const [one, other] = [present, fresh].map((path) => readParts(path, (read) => read(from, size - from + 1)));
  return Boolean(one && other && !one.equals(other));
}

export function createVideoImport(dir: string, hidden: HiddenList) {
  /** Removes leftovers of interrupted imports: old ones, and all those of process `pid`. Returns their names. */
  function sweepVideoTmp({ now = Date.now(), pid }: { now?: number; pid?: number } = {}): string[] {
    const removes = (name: string) => {
      const [, owner] = VIDEO_TMP_NAME.exec(name) ?? [];
      if (!owner) return false;
      try {
        const stats = lstatSync(join(dir, name));
        const isLeft = Number(owner) === pid || now - stats.mtimeMs > VIDEO_TMP_MAX_AGE_MS;
        if (!stats.isFile() || !isLeft) return false;
        rmSync(join(dir, name));
        return true;
      } catch {
        return false;
      }
    };
    try {
      return readdirSync(dir).filter(removes);
    } catch {
      return [];
    }
  }

  const discardPrepared = ({ tmpPath }: Pick<PreparedVideo, 'tmpPath'>) => rm(tmpPath).catch(() => {});

  /** Does the long part of an import. It uses no names in the library, so it runs outside the assets queue. */
  async function prepareVideoFile(
    sourcePath: string,
    onProgress?: OnVideoProgress,
  ): Promise<PreparedVideo | Refusal> {
    const extension = extensionOf(sourcePath);
    if (!ENTRIES.videos.extensions.includes(extension)) return failed('unsupported');
    const stats = await sourceFileStats(sourcePath);
    if (!stats || stats.size === 0) return failed('unreadable');
    if (stats.size > ENTRIES.videos.maxBytes) return failed('too-large');

    let reportedAt = Number.NEGATIVE_INFINITY;
    const report = (done: number) => {
      reportedAt = performance.now();
      try {
        onProgress?.({ done, total: stats.size });
      } catch {
        // An error in the progress listener must not stop the import.
      }
    };
    const tmpPath = join(dir, `.incoming-${process.pid}-${randomDigits()}${extension}.tmp`);
    let from: FileHandle | undefined;
    let to: FileHandle | undefined;
    try {
      from = await open(sourcePath, 'r').catch(refuse('unreadable'));
      await mkdir(dir, { recursive: true });
      sweepVideoTmp();
      to = await open(tmpPath, 'wx');
      const sha1 = await copyAndHash(from, to, extension, (done) => {
        if (performance.now() - reportedAt >= PROGRESS_MS) report(done);
      });
      await to.close();
      report(stats.size);
      return { ok: true, file: contentName(sha1, extension), tmpPath };
    } catch (error) {
      if (to) {
        await to.close().catch(() => {});
        await discardPrepared({ tmpPath });
      }
      return failed(error instanceof Refused ? error.message : 'unwritable');
    } finally {
      await from?.close().catch(() => {});
    }
  }

  /** Does the short part of an import, inside the assets queue. The temporary file is always gone afterwards. */
  async function placeVideoFile(prepared: PreparedVideo): Promise<PlacedVideo | Refusal> {
    const { file, tmpPath } = prepared;
    const path = join(dir, file);
    try {
      const slot = slotOf(path);
      if (slot === 'other') return failed('unwritable');
      const isStale = slot === 'file' && (await isStaleVideo(path, tmpPath));
      // The replaced file is renamed, not deleted, because it may be the user's only copy.
      if (isStale) await rename(path, join(dir, `.stale-${randomDigits()}-${file}.part`));
      const created = slot === 'missing' || isStale;
      await (created ? rename(tmpPath, path) : markAddedNow(path));
      hidden.setHidden('videos', file, false);
      return { ok: true, file, path, created };
    } catch {
      return failed('unwritable');
    } finally {
      await discardPrepared(prepared);
    }
  }

  return { prepareVideoFile, placeVideoFile, sweepVideoTmp };
}
