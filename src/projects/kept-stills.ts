// Pictures of videos that lists show: the next visit has them at once.
import { createHash } from 'node:crypto';
import { mkdir, readFile, stat, utimes } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { pruneFolder } from '#kit/prune-folder.ts';

const KEEP_MS = 30 * 24 * 60 * 60 * 1000;
/** A window of another size finds them, too. */
const SIDES = [320, 640, 1280, 1920];

export type KeptStills = ReturnType<typeof createKeptStills>;

async function keep(file: string, still: Buffer): Promise<void> {
  await mkdir(dirname(file), { recursive: true });
  await replaceFile(file, still, { mode: 0o600 });
}

export const createKeptStills = (dir: string) => ({
  /** The kept picture, or else the one that `take` makes, which is kept unless it is empty. */
  async stillOf(
    path: string,
    at: number,
    mostPixels: number,
    take: (mostPixels: number) => Promise<Buffer | null>,
  ): Promise<Buffer | null> {
    const side = SIDES.find((each) => each >= mostPixels) ?? mostPixels;
    // A video that was replaced is another one.
    const { ino, size, mtimeMs } = await stat(path);
    const key = createHash('sha1').update([ino, size, mtimeMs, at, side, path].join(' '));
    const file = join(dir, key.digest('hex'));
    const kept = await readFile(file).catch(() => null);
    if (kept) {
      // Whatever is looked at stays for another month.
      const now = new Date();
      void utimes(file, now, now).catch(() => {});
      return kept;
    }
    const still = await take(side);
    // Nobody waits for the disk, and a full one costs only the time of the next visit.
    if (still?.length) void keep(file, still).catch(() => {});
    return still;
  },

  prune: () => pruneFolder(dir, KEEP_MS),
});
