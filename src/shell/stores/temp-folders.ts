import { randomUUID } from 'node:crypto';
import { lstat, mkdir, readdir, writeFile } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, resolve } from 'node:path';
import { rm, rmSync } from '#kit/patient-files.ts';
import { isProcessAlive } from '#kit/process/process-alive.ts';

const DAY_MS = 24 * 60 * 60 * 1000;
const TEMP_MAX_AGE_MS = DAY_MS;
const FRAME_CACHE_MAX_AGE_MS = 7 * DAY_MS;
const FRAME_CACHE = 'frame-cache';

/** Matches the names of work folders. Other folders in the temporary folder are never treated as such. */
const WORK_FOLDER = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i;

/** Matches the names of the files that tell which processes use the temporary folder. */
const RUN_MARK = /^run-(\d+)$/;

function isOwnRenderTempDir(root: string, dir: string): boolean {
  return (
    isAbsolute(root) &&
    isAbsolute(dir) &&
    dirname(resolve(dir)) === resolve(root) &&
    WORK_FOLDER.test(basename(resolve(dir)))
  );
}

export type TempFolders = ReturnType<typeof createTempFolders>;

/** Manages the work folders and the cache of still frames in the application's temporary folder. */
export function createTempFolders(shortsTempRoot: () => string) {
  /** Folders of running jobs. Each job removes its own. */
  const inUse = new Set<string>();
  /**
   * Returns whether the folder existed and was removed. It tries again for a moment, because a program that was just
   * stopped may still have a file open. What can't be removed is deleted at the next start.
   */
  const remove = (path: string) =>
    rm(path, { recursive: true, maxRetries: 4 }).then(
      () => {
        inUse.delete(path);
        return true;
      },
      () => false,
    );

  /** Removes entries that are older than their limit and pass the test. Returns their number. */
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
        // For a link, the age of the link itself counts and not that of its target.
        const entry = await lstat(path).catch(() => null);
        const stale = entry !== null && isMeant(name, entry) && now - entry.mtimeMs > maxAgeMs;
        return stale && (await remove(path));
      }),
    );
    return removed.filter(Boolean).length;
  };

  const ownMark = () => join(shortsTempRoot(), `run-${process.pid}`);

  /**
   * Whether another application uses the same temporary folder, such as one with its own user data. Its jobs may take
   * longer than a day, or its clock may differ.
   */
  async function isShared(root: string): Promise<boolean> {
    await writeFile(ownMark(), '').catch(() => {});
    const names = await readdir(root).catch(() => []);
    const pids = names.flatMap((name) => Number(RUN_MARK.exec(name)?.[1]) || []);
    const others = pids.filter((pid) => pid !== process.pid);
    const ended = others.filter((pid) => !isProcessAlive(pid));
    await Promise.all(ended.map((pid) => rm(join(root, `run-${pid}`)).catch(() => {})));
    return ended.length < others.length;
  }

  /** Creates an empty folder for one job, which removes it with `dropRenderTempDir`. */
  async function createShortsTempDir(): Promise<string> {
    const dir = join(shortsTempRoot(), randomUUID());
    await mkdir(dir, { recursive: true });
    inUse.add(dir);
    return dir;
  }

  return {
    createShortsTempDir,

    /**
     * For a job whose files the page reads afterwards. Its folder is removed when the job fails, or else when the
     * application ends.
     */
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
     * Must only be called when the process ends, because jobs may still move their results out before. Retries when a
     * program that was just stopped still has a file open.
     */
    dropFoldersInUse(): void {
      for (const dir of [...inUse, ownMark()]) {
        try {
          rmSync(dir, { recursive: true, force: true, maxRetries: 3, retryDelay: 50 });
        } catch {
          // The folder is removed at a later start.
        }
      }
    },

    /** Rendered stills are kept in this folder between requests. */
    async getShortsFrameCacheDir(): Promise<string> {
      const dir = join(shortsTempRoot(), FRAME_CACHE);
      await mkdir(dir, { recursive: true });
      return dir;
    },

    /** Removes the folder of one job with its content. Refuses any other path. */
    async dropRenderTempDir(dir: string): Promise<boolean> {
      return isOwnRenderTempDir(shortsTempRoot(), dir) && remove(resolve(dir));
    },

    /** Runs at every start, and removes what crashed, killed and windowless runs have left, unless another one goes on. */
    async sweepTempRoot(now = Date.now()): Promise<number> {
      const root = shortsTempRoot();
      if (await isShared(root)) return 0;
      const [folders, stills] = await Promise.all([
        sweep(root, (name, entry) => entry.isDirectory() && WORK_FOLDER.test(name), TEMP_MAX_AGE_MS, now),
        sweep(join(root, FRAME_CACHE), (_, entry) => entry.isFile(), FRAME_CACHE_MAX_AGE_MS, now),
      ]);
      return folders + stills;
    },
  };
}
