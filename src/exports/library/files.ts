/** Reads facts about files for the library. It never changes a file. */
import { stat as statWithCallback } from 'node:fs';
import { readdir, realpath, stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { fileExists } from '#kit/file-facts.ts';
import { isPathInside } from '#kit/path-inside.ts';
import type { FileState, ScanCandidate } from './requests.ts';
import { isMp4 } from './rows.ts';

export const CANDIDATE_MAX = 300;
/** The folders in which macOS mounts external disks. */
const DISK_ROOT = /^\/Volumes\/[^/]+/;

/** A path as it was given, and its real path with links resolved. */
export async function formsOf(path: string): Promise<string[]> {
  return [resolve(path), await realpath(path).catch(() => resolve(path))];
}

export const isInsideAny = (path: string, folders: readonly string[]) =>
  folders.some((folder) => isPathInside(folder, path));

/** This version is twice as fast as the one in `fs/promises`, which is noticeable with a thousand films. */
const quickStat = promisify(statWithCallback);

export async function fileStateOf(path: string): Promise<FileState> {
  const info = await quickStat(path).catch(() => null);
  if (info) return info.isFile() ? 'ok' : 'gone';
  const disk = DISK_ROOT.exec(resolve(path))?.[0];
  return disk && !(await fileExists(disk)) ? 'unmounted' : 'gone';
}

interface Scan {
  folder: string;
  known: ReadonlySet<string>;
  excludeRoots: readonly string[];
}

/** Finds films directly inside a folder. Rejects when the folder can't be read. */
export async function scanFolder({ folder, known, excludeRoots }: Scan) {
  const candidates: (Omit<ScanCandidate, 'token'> & { path: string })[] = [];
  const roots = (await Promise.all(excludeRoots.map(formsOf))).flat();
  if ((await formsOf(folder)).some((form) => roots.includes(form) || isInsideAny(form, roots))) {
    return { candidates, more: false };
  }
  const names = (await readdir(folder, { withFileTypes: true }))
    .filter((entry) => entry.isFile() && !entry.name.startsWith('.') && isMp4(entry.name))
    .map(({ name }) => name)
    .sort(new Intl.Collator('ko').compare);
  const pathOf = (name: string) => join(resolve(folder), name);
  // Films that are already listed leave room for the others.
  const newFirst = (one: string, other: string) =>
    Number(known.has(pathOf(one))) - Number(known.has(pathOf(other)));
  const offered = names.length > CANDIDATE_MAX ? names.toSorted(newFirst).slice(0, CANDIDATE_MAX) : names;
  for (const name of offered) {
    const path = pathOf(name);
    const info = await stat(path).catch(() => null);
    if (!info?.isFile() || info.size === 0) continue;
    candidates.push({
      path,
      name,
      size: info.size,
      modifiedAt: info.mtime.toISOString(),
      known: known.has(path),
    });
  }
  return { candidates, more: names.length > CANDIDATE_MAX };
}
