import { copyFile, link, mkdir, realpath, stat } from 'node:fs/promises';
import { basename, join, relative } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { flushFile } from '#kit/atomic-file.ts';
import { hashFileWith } from '#kit/hash-file.ts';
import { createKeyedQueue } from '#kit/keyed-queue.ts';
import { isPathInside } from '#kit/path-inside.ts';
import { rename, rm } from '#kit/patient-files.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import { extensionOf } from '#shared/limits.ts';
import type { YouTubeOrigin } from '../youtube-origin.ts';
import { ensureFastStartMp4 } from './fast-start.ts';
import type { SourceActivity } from './source-activity.ts';
import { hasCopyOfSize, hashAndStage, isCopyUsable, stagedSourceName } from './source-place.ts';
import type { SourceUrlCache } from './source-url-cache.ts';
import { VIDEO_FAULTS } from './video-check.ts';
import type { StoredVideo } from './video-file.ts';

/**
 * A file that was changed less than this many milliseconds ago is checked again, because it may still be being written.
 */
const SETTLED_MS = 1500;

export interface TakeOptions {
  /** The link under which the copy can be found again. */
  sourceUrl?: string;
  origin?: YouTubeOrigin;
  /** The application made this file and doesn't need it any more, so it may be linked instead of copied. */
  move?: boolean;
  signal?: AbortSignal;
  /** Called with the number of bytes that have been read. */
  onRead?: (bytes: number, totalBytes: number) => void;
}

export interface SourceTakeServices {
  sourceMediaDir: string;
  shortsTempRoot(): string;
  activity: SourceActivity;
  urlCache: Pick<SourceUrlCache, 'writeShortsSourceUrlCacheEntry'>;
  resolveMediaBinary: ResolveMediaBinary;
  /** Called when a source is in the library, whether new or not. Other code can then prepare facts about it. */
  onTaken(video: StoredVideo): void;
}

export type SourceTake = ReturnType<typeof createSourceTake>;

/**
 * Imports videos into the source library. Every video is copied there once, under a name made from its content, and
 * only the copy is used. The copy gets its name when it is complete.
 */
export function createSourceTake(services: SourceTakeServices) {
  const { sourceMediaDir, shortsTempRoot, activity, urlCache, resolveMediaBinary, onTaken } = services;
  const { inTurn } = createKeyedQueue();
  let stopping = new AbortController();

  /** Returns the copy's path, and whether it existed before. */
  async function place(source: string, { move = false, onRead, ...options }: TakeOptions) {
    const signal = AbortSignal.any([stopping.signal, ...(options.signal ? [options.signal] : [])]);
    const before = await stat(source);
    const hasRead = (bytes: number) => onRead?.(bytes, before.size);
    const extension = `.${extensionOf(source) || 'mp4'}`;
    const staged = join(sourceMediaDir, stagedSourceName());
    const isOwnFile = move && isPathInside(await realpath(shortsTempRoot()).catch(() => source), source);
    const isLikelyHere = isOwnFile || (await hasCopyOfSize(sourceMediaDir, before.size, extension));
    try {
      const digest = isLikelyHere
        ? await hashFileWith('sha256', source, signal, hasRead)
        : await hashAndStage(source, staged, signal, hasRead);
      if (!isOwnFile) await assertSettled(source, before);

      const filePath = join(sourceMediaDir, `${digest}-${before.size}${extension}`);
      return await inTurn(filePath, async () => {
        if (await isCopyUsable(filePath, before.size)) return { filePath, reused: true };
        if (isOwnFile) await linkOrCopy(source, staged);
        // The copy that seemed to exist was another video of the same size. So this one is read again, and must not
        // have changed in between.
        else if (isLikelyHere && (await hashAndStage(source, staged, signal)) !== digest) {
          throw new Error(VIDEO_FAULTS.writing);
        }
        // The original may be deleted once the video is here.
        await flushFile(staged);
        await rename(staged, filePath);
        await ensureFastStartMp4(filePath, resolveMediaBinary, signal);
        return { filePath, reused: false };
      });
    } finally {
      await rm(staged, { force: true });
    }
  }

  async function take(path: string, options: TakeOptions): Promise<StoredVideo> {
    const { sourceUrl, origin } = options;
    const startedAt = performance.now();
    const source = await realpath(path);
    await mkdir(sourceMediaDir, { recursive: true });
    const library = await realpath(sourceMediaDir);
    const placed = isPathInside(library, source)
      ? { filePath: join(sourceMediaDir, relative(library, source)), reused: true }
      : await place(source, options);
    const video: StoredVideo = {
      ...placed,
      originalName: basename(source),
      persistMs: Math.round(performance.now() - startedAt),
    };
    if (sourceUrl) await urlCache.writeShortsSourceUrlCacheEntry(sourceUrl, video, origin).catch(() => {});
    activity.noteSourceHandedOut(video.filePath);
    return video;
  }

  return {
    /**
     * Imports a video. Rejects with the system's error when the source can't be read or the library can't be written.
     */
    async persistShortsSourceVideo(path: string, options: TakeOptions = {}): Promise<StoredVideo> {
      const video = await activity.sourceWrite(() => take(path, options));
      onTaken(video);
      return video;
    },

    /** Stops all imports and removes their unfinished files. */
    stop(): void {
      stopping.abort();
      stopping = new AbortController();
    },
  };
}

/** Throws when the file is still being written, so that a part of a recording isn't taken for the whole. */
async function assertSettled(path: string, before: { size: number; mtimeMs: number }): Promise<void> {
  const age = Date.now() - before.mtimeMs;
  if (age >= 0 && age < SETTLED_MS) await wait(SETTLED_MS - age);
  const after = await stat(path);
  if (after.size !== before.size || after.mtimeMs !== before.mtimeMs) throw new Error(VIDEO_FAULTS.writing);
}

async function linkOrCopy(source: string, target: string): Promise<void> {
  await link(source, target).catch(() => copyFile(source, target));
}
