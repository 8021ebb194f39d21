// Removes plates and copies them for other programs. In doubt nothing is removed, and none of these functions rejects.
import { constants, type Stats } from 'node:fs';
import { copyFile, link, lstat, mkdir, readdir, realpath, writeFile } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, resolve } from 'node:path';
import { replaceThrough, temporaryPathOf } from '#kit/atomic-file.ts';
import { rm } from '#kit/patient-files.ts';
import {
  KEPT_SUFFIX,
  MUSIC_LEVEL_PART_NAME,
  PRUNABLE_NAME,
  SIDE_SUFFIXES,
  VOICE_ONLY_DIR_NAME,
  VOICE_PART_NAME,
} from './plate-names.ts';
import type { Pruned } from './requests.ts';

const PRUNE_AFTER_MS = 30 * 86_400_000;

/**
 * "age" removes plates unused for a month, "drop" those with the given keys, and "clear" all of them. Plates in use are
 * always kept.
 */
export type PruneWish = { mode: 'age' | 'clear' } | { mode: 'drop'; keys: ReadonlySet<string> };

const isPlainAbsolute = (path: string) =>
  isAbsolute(path) && !path.includes('\0') && !path.split(/[/\\]+/).some((step) => /^\.\.?$/.test(step));

const isSurelyMissing = (path: string) =>
  lstat(path).then(
    () => false,
    (error: NodeJS.ErrnoException) => error.code === 'ENOENT',
  );

const succeeds = (work: Promise<unknown>) =>
  work.then(
    () => true,
    () => false,
  );

export type PlateFolder = ReturnType<typeof createPlateFolder>;

export function createPlateFolder(userDataDir: string) {
  const dir = join(resolve(userDataDir), VOICE_ONLY_DIR_NAME);
  /** If the path contains a link, the folder may belong to something else, so it is left alone. */
  const isOwn = async () => isPlainAbsolute(userDataDir) && (await realpath(dir).catch(() => '')) === dir;
  const isPlate = async (path: string) =>
    isPlainAbsolute(path) && dirname(path) === dir && PRUNABLE_NAME.test(basename(path)) && isOwn();

  async function removeWhere(isMeant: (name: string, file: Stats) => boolean | Promise<boolean>) {
    const pruned: Pruned = { removed: 0, bytes: 0 };
    for (const name of (await isOwn()) ? await readdir(dir).catch(() => []) : []) {
      const path = join(dir, name);
      const file = await lstat(path).catch(() => null);
      if (!file?.isFile() || !(await isMeant(name, file)) || !(await succeeds(rm(path)))) continue;
      pruned.removed += 1;
      // A plate that also exists in an export frees no space.
      if (file.nlink === 1) pruned.bytes += file.size;
      for (const suffix of SIDE_SUFFIXES) await succeeds(rm(path + suffix, { force: true }));
    }
    return pruned;
  }

  /** Puts a plate into the export's folder as a hard link or a copy. Existing files there are never overwritten. */
  async function gatherPlate(path: string, exportDir: string): Promise<string | null> {
    const plate = await lstat(path);
    if (!plate.isFile() || !isPlainAbsolute(exportDir)) return null;
    const target = join(exportDir, 'media', basename(path));
    await mkdir(dirname(target), { recursive: true });
    if (!(await succeeds(link(path, target))) && (await isSurelyMissing(target))) {
      await replaceThrough(target, temporaryPathOf(target), (copy) =>
        copyFile(path, copy, constants.COPYFILE_EXCL),
      );
    }
    const gathered = await lstat(target);
    return gathered.isFile() && gathered.size === plate.size ? target : null;
  }

  return {
    dir,

    pruneVoiceOnly: (wish: PruneWish, inUse: (key: string) => boolean, nowMs = Date.now()) =>
      removeWhere((name, { mtimeMs }) => {
        const [, key, base] = PRUNABLE_NAME.exec(name) ?? [];
        if (!key || !base || inUse(key) || inUse(base)) return false;
        if (wish.mode === 'drop' && !wish.keys.has(key) && !wish.keys.has(base)) return false;
        if (wish.mode === 'age' && !(nowMs - mtimeMs > PRUNE_AFTER_MS)) return false;
        return isSurelyMissing(join(dir, name + KEPT_SUFFIX));
      }),

    /** Removes incomplete files of killed runs. */
    removeStaleParts: (isBusy: (key: string) => boolean) =>
      removeWhere(
        (name) =>
          (VOICE_PART_NAME.test(name) || MUSIC_LEVEL_PART_NAME.test(name)) && !isBusy(name.split('.')[0]!),
      ),

    /**
     * Returns the path for a timeline of another editor. A plate that can't be copied to the export stays in its place
     * and is marked as permanent. Any other path is returned unchanged.
     */
    async gatherVoiceOnlyPlate(path: string, exportDir: string): Promise<string> {
      if (!(await isPlate(path))) return path;
      const gathered = await gatherPlate(path, exportDir).catch(() => null);
      if (!gathered) await succeeds(writeFile(path + KEPT_SUFFIX, '', { flag: 'wx' }));
      return gathered ?? path;
    },
  };
}
