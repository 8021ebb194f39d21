import { randomUUID } from 'node:crypto';
import { rmSync } from 'node:fs';
import { lstat, mkdir, readdir, rm } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, resolve } from 'node:path';

const DAY_MS = 24 * 60 * 60 * 1000;
const TEMP_MAX_AGE_MS = DAY_MS;
const FRAME_CACHE_MAX_AGE_MS = 7 * DAY_MS;
const FRAME_CACHE = 'frame-cache';

/** The name of a work folder. Nothing else under the temporary root is ever taken for one. */
const WORK_FOLDER = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i;

function isOwnRenderTempDir(root: string, dir: string): boolean {
  return (
    isAbsolute(root) &&
    isAbsolute(dir) &&
    dirname(resolve(dir)) === resolve(root) &&
    WORK_FOLDER.test(basename(resolve(dir)))
  );
}

export type TempFolders = ReturnType<typeof createTempFolders>;

/** The work folders and the still-frame cache under the application's temporary root. */
export function createTempFolders(shortsTempRoot: () => string) {
  /** Of this run's jobs, until they remove them. */
  const inUse = new Set<string>();
  /**
   * Answers whether it was there and is gone; what can't be removed waits for the next start. Tries again for
   * a moment, as a program that was just stopped may still hold a file.
   */
  const remove = (path: string) =>
    rm(path, { recursive: true, maxRetries: 4 }).then(
      () => {
        inUse.delete(path);
        return true;
      },
      () => false,
    );

  /** Removes what is older than its limit and passes the test; answers how many. */
  const sweep = async (
    dir: string,
    isMeant: (name: string, entry: { isFile(): boolean; isDirectory(): boolean }) => boolean,
    maxAgeMs: number,
    now: number,
  ) => {
    const names = await readdir(dir).catch(() => []);
    const removed = await Promise.all(
      names.map(async (name) => {
        const path = join(dir, name);
        // A link counts as itself, never as what it points to.
        const entry = await lstat(path).catch(() => null);
        const stale = entry !== null && isMeant(name, entry) && now - entry.mtimeMs > maxAgeMs;
        return stale && (await remove(path));
      }),
    );
    return removed.filter(Boolean).length;
  };

  /** A new, empty folder for one job, which removes it with `dropRenderTempDir`. */
  async function createShortsTempDir(): Promise<string> {
    const dir = join(shortsTempRoot(), randomUUID());
    await mkdir(dir, { recursive: true });
    inUse.add(dir);
    return dir;
  }

  return {
    createShortsTempDir,

    /** For a job whose files the page reads afterwards: its folder goes when it fails, else with the application. */
    async inWorkFolder<Result>(job: (dir: string) => Promise<Result>): Promise<Result> {
      const dir = await createShortsTempDir();
      try {
        return await job(dir);
      } catch (error) {
        await remove(dir);
        throw error;
      }
    },

    /**
     * When the process ends, and no sooner: until then a job may still take its result out. A program that was only
     * just stopped may hold a file for a moment.
     */
    dropFoldersInUse(): void {
      for (const dir of inUse) {
        try {
          rmSync(dir, { recursive: true, force: true, maxRetries: 3, retryDelay: 50 });
        } catch {
          // A later start sweeps it.
        }
      }
    },

    /** Rendered stills are kept here between requests. */
    async getShortsFrameCacheDir(): Promise<string> {
      const dir = join(shortsTempRoot(), FRAME_CACHE);
      await mkdir(dir, { recursive: true });
      return dir;
    },

    /** Removes one job's folder with all it holds, and refuses any other path. */
    async dropRenderTempDir(dir: string): Promise<boolean> {
      return isOwnRenderTempDir(shortsTempRoot(), dir) && remove(resolve(dir));
    },

    /** Once at every start: what crashed, killed and headless runs left behind. */
    async sweepTempRoot(now = Date.now()): Promise<number> {
      const root = shortsTempRoot();
      const [folders, stills] = await Promise.all([
        sweep(root, (name, entry) => entry.isDirectory() && WORK_FOLDER.test(name), TEMP_MAX_AGE_MS, now),
        sweep(join(root, FRAME_CACHE), (_, entry) => entry.isFile(), FRAME_CACHE_MAX_AGE_MS, now),
      ]);
      return folders + stills;
    },
  };
}
