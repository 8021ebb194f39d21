import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { pruneFolder } from '#kit/prune-folder.ts';

const KEEP_MS = 30 * 24 * 60 * 60 * 1000;

/** Keeps each chunk's answer as soon as it has come, so that a stop costs no more than the chunks under way. */
export const createAnswerCache = (dir: string) => ({
  /** Null for what is missing or broken. */
  async read(key: string): Promise<unknown> {
    try {
      return JSON.parse(await readFile(join(dir, `${key}.json`), 'utf8'));
    } catch {
      return null;
    }
  },

  /** What is written again stays for another month. */
  async write(key: string, answer: unknown): Promise<void> {
    await mkdir(dir, { recursive: true });
    // It is what somebody said: nobody else's business.
    await replaceFile(join(dir, `${key}.json`), JSON.stringify(answer), { mode: 0o600 });
  },

  prune: () => pruneFolder(dir, KEEP_MS),
});
