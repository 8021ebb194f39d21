// Keeps pictures of videos that appear in lists, so that they show immediately the next time.
import { createHash } from 'node:crypto';
import { mkdir, readFile, stat, utimes } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { pruneFolder } from '#kit/prune-folder.ts';

const KEEP_MS = 30 * 24 * 60 * 60 * 1000;
/**
 * The lengths of a picture's longer side that are stored. With few sizes, a window of another size can use the same
 * pictures.
 */
const SIDES = [320, 640, 1280, 1920];

export type KeptStills = ReturnType<typeof createKeptStills>;

async function keep(file: string, still: Buffer): Promise<void> {
  await mkdir(dirname(file), { recursive: true });
  await replaceFile(file, still, { mode: 0o600 });
}

export const createKeptStills = (dir: string) => ({
  /** The stored picture, or else the one that `take` makes. A new picture is stored unless it is empty. */
  async stillOf(
    path: string,
    at: number,
    mostPixels: number,
    take: (mostPixels: number) => Promise<Buffer | null>,
  ): Promise<Buffer | null> {
    const side = SIDES.find((each) => each >= mostPixels) ?? mostPixels;
    // The key contains facts about the file, so a replaced video gets new pictures.
    const { ino, size, mtimeMs } = await stat(path);
    const key = createHash('sha1').update([ino, size, mtimeMs, at, side, path].join(' '));
    const file = join(dir, key.digest('hex'));
    const kept = await readFile(file).catch(() => null);
    if (kept) {
      // Updating the time keeps a used picture for another month.
      const now = new Date();
      void utimes(file, now, now).catch(() => {});
      return kept;
    }
    const still = await take(side);
    // The picture is stored in the background. If the disk is full, it is made again the next time.
    if (still?.length) void keep(file, still).catch(() => {});
    return still;
  },

  prune: () => pruneFolder(dir, KEEP_MS),
});
