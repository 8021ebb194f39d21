import { lstat, readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { rm } from './patient-files.ts';

/**
 * Deletes the files and folders in `dir` that haven't been changed for `keepMs` milliseconds. Never throws. Returns how
 * many were deleted.
 */
export async function pruneFolder(dir: string, keepMs: number, now = Date.now()): Promise<number> {
  const names = await readdir(dir).catch(() => []);
  const removed = await Promise.all(
    names.map(async (name) => {
      const path = join(dir, name);
      try {
        if (now - (await stat(path)).mtimeMs <= keepMs) return false;
        await rm(path, { recursive: true });
        return true;
      } catch {
        return false;
      }
    }),
  );
  return removed.filter(Boolean).length;
}

/**
 * Deletes regular files with matching names that were last changed before the given time. Ignores links and never
 * throws.
 */
export async function sweepFolder(dir: string, names: RegExp, before: number): Promise<void> {
  for (const name of await readdir(dir).catch(() => [])) {
    if (!names.test(name)) continue;
    const path = join(dir, name);
    const info = await lstat(path).catch(() => null);
    if (info?.isFile() && info.mtimeMs < before) await rm(path, { force: true }).catch(() => {});
  }
}
