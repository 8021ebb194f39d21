// Stores aligned words on the disk, one file for each job, so that an interrupted run continues where it stopped.
import { createHash } from 'node:crypto';
import { mkdir, readFile, stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import type { SourceSpan } from '#shared/project/project-types.ts';
import type { JobWord, PrecisionWord } from './align-types.ts';

const CACHE_SCHEMA_VERSION = 2;

/**
 * What decides the name of the cache file. `mediaPath` isn't part of the key itself; it counts
 * through the fingerprint.
 */
export interface CacheSubject {
  fingerprint: string;
  mediaPath: string;
  ranges: SourceSpan[];
  words: JobWord[];
}

const sha1 = (text: string) => createHash('sha1').update(text).digest('hex');

/** Throws when the file doesn't exist. */
export async function mediaFingerprint(mediaPath: string): Promise<string> {
  const facts = await stat(mediaPath);
  // The contents aren't read. A file that is moved, resized or saved again gets a new fingerprint,
  // and its old cache entries no longer match.
  return sha1(`${resolve(mediaPath)}|${facts.size}|${Math.round(facts.mtimeMs)}`);
}

export function createAlignCache(dir: string, model: { version: string; sha256: string }) {
  function cacheKeyOf({ fingerprint, ranges, words }: CacheSubject): string {
    // Starts count in hundredths of a second, so 1.231 and 1.234 both give 123 and share an entry.
    // The order of the words matters, because the lines are joined as they come.
    const lines = words.map(
      ({ captionId, wordIndex, text, start }) =>
        `${captionId ?? ''}#${wordIndex ?? ''}|${text}@${Math.round(start * 100)}`,
    );
    const sound = JSON.stringify(ranges);
    // Raising the schema version or changing the model leads to other file names, so old files are
    // passed over, not overwritten.
    return sha1(
      [`v${CACHE_SCHEMA_VERSION}`, fingerprint, model.sha256, sound, sha1(lines.join('\n'))].join('|'),
    );
  }
  const pathOf = (subject: CacheSubject) => join(dir, `${cacheKeyOf(subject)}.json`);
  // A single word without caption or index makes `readCachedWords` return null for the whole file.
  // Callers that want cache hits must give both.
  const hasLineage = ({ captionId, wordIndex }: PrecisionWord) =>
    typeof captionId === 'string' && Number.isInteger(wordIndex);

  return {
    /** Null when the cache file is missing, damaged or from another model. */
    async readCachedWords(subject: CacheSubject): Promise<PrecisionWord[] | null> {
      try {
        const { schemaVersion, modelSha256, words } = JSON.parse(await readFile(pathOf(subject), 'utf8'));
        const fits = schemaVersion === CACHE_SCHEMA_VERSION && modelSha256 === model.sha256;
        return fits && words.every(hasLineage) ? words : null;
      } catch {
        // Covers a missing file, broken JSON and a `words` that isn't a list. The caller then
        // aligns again.
        return null;
      }
    },

    async writeCache(subject: CacheSubject, words: readonly PrecisionWord[]): Promise<void> {
      const record = {
        schemaVersion: CACHE_SCHEMA_VERSION,
        modelVersion: model.version,
        modelSha256: model.sha256,
        mediaFingerprint: subject.fingerprint,
        mediaPath: subject.mediaPath,
        ranges: subject.ranges,
        createdAt: new Date().toISOString(),
        words,
      };
      // The folder may not exist before the first write; with `recursive`, an existing one is no
      // error.
      await mkdir(dir, { recursive: true });
      await replaceFile(pathOf(subject), JSON.stringify(record));
    },
  };
}
