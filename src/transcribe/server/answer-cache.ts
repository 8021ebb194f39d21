import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { pruneFolder } from '#kit/prune-folder.ts';

const KEEP_MS = 30 * 24 * 60 * 60 * 1000;

/** Stores each chunk's answer as soon as it arrives, so that a stop loses only the chunks in progress. */
export const createAnswerCache = (dir: string) => ({
  /** Returns null when the entry is missing or damaged. */
  async read(key: string): Promise<unknown> {
    try {
      return JSON.parse(await readFile(join(dir, `${key}.json`), 'utf8'));
    } catch {
      return null;
    }
  },

  /** Writing an answer again keeps it for another month. */
  async write(key: string, answer: unknown): Promise<void> {
    await mkdir(dir, { recursive: true });
    // Only the user may read the file, because it contains what somebody said.
    await replaceFile(join(dir, `${key}.json`), JSON.stringify(answer), { mode: 0o600 });
  },

  prune: () => pruneFolder(dir, KEEP_MS),
});
