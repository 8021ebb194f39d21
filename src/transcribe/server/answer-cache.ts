import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { createLateFiles } from '#kit/late-files.ts';
import { pruneFolder } from '#kit/prune-folder.ts';
import { jsonOf } from '#server/http-call.ts';

/** People make more films of an older video, and an hour of speech that isn't here any more is paid for in full again. */
const KEEP_MS = 365 * 24 * 60 * 60 * 1000;

/** Returns the name under which an answer is stored: what was asked, and of which sound. */
export const answerKey = (asked: readonly unknown[], sound: Buffer | string): string =>
  createHash('sha256').update(JSON.stringify(asked)).update(sound).digest('hex');

export type AnswerCache = ReturnType<typeof createAnswerCache>;

/** Stores each chunk's answer as soon as it arrives, so that a stop loses none. */
export function createAnswerCache(dir: string) {
  // Only the user may read the files, because they contain what somebody said.
  const files = createLateFiles({ mode: 0o600 });
  const pathOf = (key: string) => join(dir, `${key}.json`);
  return {
    /** Whether quitting now would lose an answer. */
    hasUnwritten: files.hasUnwritten,

    /** Returns null when the entry is missing or damaged. */
    read: async (key: string): Promise<unknown> => jsonOf(await files.read(pathOf(key))) ?? null,

    /** Writing an answer again keeps it for another year. Rejects on a full disk. */
    write: (key: string, answer: unknown) => files.write(pathOf(key), JSON.stringify(answer)),

    prune: () => pruneFolder(dir, KEEP_MS),
  };
}
