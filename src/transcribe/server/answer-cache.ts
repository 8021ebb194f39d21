import { createHash } from 'node:crypto';
import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { pruneFolder } from '#kit/prune-folder.ts';
import { RecentMap } from '#kit/recent-map.ts';

const KEEP_MS = 30 * 24 * 60 * 60 * 1000;

const MAX_UNWRITTEN = 500;

/** Returns the name under which an answer is stored: what was asked, and of which sound. */
export const answerKey = (asked: readonly unknown[], sound: Buffer | string): string =>
  createHash('sha256').update(JSON.stringify(asked)).update(sound).digest('hex');

/** Stores each chunk's answer as soon as it arrives, so that a stop loses none. */
export function createAnswerCache(dir: string) {
  /** Answers that a full disk has refused. They are paid for, so the next attempt in this run uses them. */
  const unwritten = new RecentMap<string, unknown>(MAX_UNWRITTEN);
  return {
    /** Returns null when the entry is missing or damaged. */
    async read(key: string): Promise<unknown> {
      if (unwritten.has(key)) return unwritten.get(key);
      try {
        return JSON.parse(await readFile(join(dir, `${key}.json`), 'utf8'));
      } catch {
        return null;
      }
    },

    /** Writing an answer again keeps it for another month. */
    async write(key: string, answer: unknown): Promise<void> {
      unwritten.set(key, answer);
      await mkdir(dir, { recursive: true });
      // Only the user may read the file, because it contains what somebody said.
      await replaceFile(join(dir, `${key}.json`), JSON.stringify(answer), { mode: 0o600 });
      unwritten.delete(key);
    },

    prune: () => pruneFolder(dir, KEEP_MS),
  };
}
