import { mkdir, readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { replaceFile } from './atomic-file.ts';
import { A_DAY, untilFinal } from './patience.ts';
import { rm } from './patient-files.ts';
import { createSerialQueue } from './serial-queue.ts';

/**
 * Text files whose content would cost money or hours again. What a full disk refuses is there like all the others, and
 * is written as soon as there is room.
 */
export function createLateFiles({ mode }: { mode?: number } = {}) {
  const unwritten = new Map<string, string>();
  /** Without this queue, a file could be written again after it was removed. */
  const inTurn = createSerialQueue();
  let isRepeating = false;

  const writeNow = (path: string) =>
    inTurn(async () => {
      const text = unwritten.get(path);
      if (text === undefined) return;
      await mkdir(dirname(path), { recursive: true });
      await replaceFile(path, text, { mode });
      if (unwritten.get(path) === text) unwritten.delete(path);
    });

  async function repeatWriting(): Promise<void> {
    if (isRepeating) return;
    isRepeating = true;
    const writeAll = () => Promise.allSettled([...unwritten.keys()].map(writeNow));
    const endless = { ...A_DAY, attempts: Number.POSITIVE_INFINITY };
    await untilFinal(writeAll, () => unwritten.size === 0, new AbortController().signal, endless);
    isRepeating = false;
  }

  return {
    /** Whether quitting now would lose a file. */
    hasUnwritten: () => unwritten.size > 0,
    unwrittenPaths: () => [...unwritten.keys()],

    /** Returns null when there is no such file. */
    read: async (path: string): Promise<string | null> =>
      unwritten.get(path) ?? readFile(path, 'utf8').catch(() => null),

    /** Rejects when the disk refuses now. The text can be read all the same. */
    async write(path: string, text: string): Promise<void> {
      unwritten.set(path, text);
      await writeNow(path).catch((error) => {
        void repeatWriting();
        throw error;
      });
    },

    /** Returns whether there was such a file. */
    remove(path: string): Promise<boolean> {
      const wasUnwritten = unwritten.delete(path);
      return inTurn(() => rm(path)).then(
        () => true,
        () => wasUnwritten,
      );
    },
  };
}
