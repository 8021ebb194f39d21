import { createHash } from 'node:crypto';
import { lstat, mkdir, readFile, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { asRecord } from '#shared/record.ts';
import { writeJsonAtomic } from '../write-json.ts';
import { type YouTubeOrigin, youtubeOrigin } from '../youtube-origin.ts';
import type { SourceActivity } from './source-activity.ts';
import { lastNameOf } from './source-names.ts';
import type { StoredVideo } from './video-file.ts';

export const SOURCE_CACHE_DIR = '.source-cache';

/** One file of the index. It says which copy was downloaded from a link. */
interface SourceUrlCacheEntry extends YouTubeOrigin {
  schemaVersion: 1;
  sourceUrl: string;
  fileName: string;
  originalName: string;
  /** The size of the copy. Another size means that the file was replaced. */
  sizeBytes: number;
  updatedAt: string;
}

export type SourceUrlCache = ReturnType<typeof createSourceUrlCache>;

/** Remembers which copy was downloaded from which link, so that nothing is downloaded twice. */
export function createSourceUrlCache(
  sourceMediaDir: string,
  { sourceWrite, noteSourceHandedOut }: Pick<SourceActivity, 'sourceWrite' | 'noteSourceHandedOut'>,
) {
  const entryPath = (key: string) =>
    join(sourceMediaDir, SOURCE_CACHE_DIR, `${createHash('sha256').update(key).digest('hex')}.json`);

  return {
    /**
     * Finds the copy for a download. `key` is the link together with everything that distinguishes its downloads. Null
     * when the video has to be downloaded.
     */
    async readCachedShortsSourceVideo(key: string): Promise<StoredVideo | null> {
      if (!key) return null;
      // Wrapped in `sourceWrite`, so that no clean-up deletes the copy between the check and its use.
      return sourceWrite(async () => {
        try {
          const entry = asRecord(JSON.parse(await readFile(entryPath(key), 'utf8')));
          const fileName = lastNameOf(entry?.fileName);
          const filePath = join(sourceMediaDir, fileName);
          const copy = await lstat(filePath);
          if (!fileName || !copy.isFile() || copy.size === 0 || copy.size !== entry?.sizeBytes) return null;
          noteSourceHandedOut(filePath);
          const { originalName, channelName, originalTitle, license } = entry;
          return {
            filePath,
            originalName: typeof originalName === 'string' ? originalName : fileName,
            reused: true,
            origin: youtubeOrigin({ channel: channelName, title: originalTitle, license }),
          };
        } catch {
          return null;
        }
      });
    },

    async writeShortsSourceUrlCacheEntry(
      key: string,
      { filePath, originalName }: Pick<StoredVideo, 'filePath' | 'originalName'>,
      origin: YouTubeOrigin = {},
    ): Promise<void> {
      await mkdir(join(sourceMediaDir, SOURCE_CACHE_DIR), { recursive: true });
      const entry: SourceUrlCacheEntry = {
        schemaVersion: 1,
        sourceUrl: key,
        fileName: basename(filePath),
        originalName,
        channelName: origin.channelName || undefined,
        originalTitle: origin.originalTitle || undefined,
        license: origin.license,
        sizeBytes: (await stat(filePath)).size,
        updatedAt: new Date().toISOString(),
      };
      await writeJsonAtomic(entryPath(key), entry, '\n');
    },
  };
}
