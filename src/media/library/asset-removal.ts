/**
 * Removes files of the library. A file that something names is never deleted. When that is uncertain, the file is
 * hidden or left alone.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { rmSync } from '#kit/patient-files.ts';
import type { UsageFile } from '#projects/usage-scan.ts';
import { failed } from '#shared/answer.ts';
import { folderInsideUserData } from '../inside-user-data.ts';
import { isListedName } from './file-kinds.ts';
import type { HiddenList } from './hidden-list.ts';
import { slotOf } from './on-disk.ts';
import { needlesOf, pathFinder } from './path-finder.ts';
import {
  type AssetRemoveAnswer,
  LIBRARY_KINDS,
  type LibraryKind,
  USAGE_KINDS,
  type UsageKind,
} from './types.ts';

export interface UsagePlaces {
  userDataDir: string;
  projectsDir: string;
  /** Passes every file that may name library files to `visit`, until it returns false. */
  eachUsageFile(visit: (file: UsageFile) => unknown): Promise<void>;
}

interface HiddenSweepResult {
  /** Keys whose files were deleted. */
  removed: string[];
  /** Keys whose files were missing already. */
  dropped: string[];
  kept: string[];
  /** The first reason for doubt. When set, nothing was changed. */
  reason: string | null;
}

interface Store extends UsagePlaces {
  dirOf(kind: LibraryKind): string;
  hidden: HiddenList;
  warn(line: string): void;
  /** Moves a file to the computer's trash, so that the user can take it back. Throws when that fails. */
  trash(path: string): Promise<void>;
}

const REF_USAGE: Readonly<Record<string, UsageKind>> = { 'keep.json': 'keep', 'templates.json': 'templates' };
const OUTSIDE = '보관함 폴더가 userData 밖(링크)이거나 확인할 수 없어';

function deleteFile(kind: LibraryKind, path: string): boolean {
  try {
    rmSync(path, { force: true });
    if (kind === 'videos') rmSync(`${path}.json`, { force: true });
    return true;
  } catch {
    return false;
  }
}

export function createAssetRemoval({
  dirOf,
  hidden,
  warn,
  trash,
  userDataDir,
  projectsDir,
  eachUsageFile,
}: Store) {
  const isInside = (path: string) => folderInsideUserData(userDataDir, path);
  const isTrashed = (path: string) =>
    trash(path).then(
      () => true,
      () => false,
    );

  /** Returns users of the file by project id or file name. An unreadable project counts as using it. */
  async function scanAssetUsers(kind: LibraryKind, file: string, path: string) {
    const users = new Map<string, UsageKind>();
    const findIn = pathFinder(needlesOf({ kind, file, path }));
    // A name of these characters is never escaped in JSON, so a text search rules out most files quickly.
    const quickName = /^[\w.-]+$/.test(file) ? file : '';
    await eachUsageFile((each) => {
      if (each.problem) users.set(each.label, 'unknown');
      else if (each.raw.includes(quickName) && findIn(each.data).size > 0) {
        users.set(each.label, each.from === 'project' ? 'projects' : (REF_USAGE[each.label] ?? 'unknown'));
      }
    });
    return users;
  }

  /**
   * `inUseBy` is the open project if it uses the file and isn't saved yet. `busy` tells whether anything was written
   * during the scan.
   */
  async function remove(
    kind: LibraryKind,
    file: unknown,
    { inUseBy, busy }: { inUseBy?: string; busy(): boolean },
  ): Promise<AssetRemoveAnswer> {
    if (kind === 'fonts') return failed('unsupported');
    if (!isListedName(kind, file)) return failed('not-found');
    const path = join(dirOf(kind), file);
    const slot = slotOf(path);
    if (slot === 'other') return failed('not-found');

    if (slot === 'file') {
      const users = await scanAssetUsers(kind, file, path);
      // Nothing is awaited between the `busy` check and the removal, so that no other code can run there.
      if (inUseBy) users.set(inUseBy, 'projects');
      if (users.size === 0 && busy()) {
        warn(`쓰는 곳을 훑는 사이 보관함·작업이 움직여 지우지 않고 숨깁니다: ${path}`);
        users.set('busy', 'unknown');
      }
      if (users.size === 0 && !isInside(path)) {
        warn(`${OUTSIDE} 지우지 않고 숨깁니다: ${path}`);
        users.set('outside-user-data', 'unknown');
      }
      if (users.size > 0) {
        if (!hidden.setHidden(kind, file, true)) return failed('unwritable');
        const usedIn = USAGE_KINDS.filter((usage) => [...users.values()].includes(usage));
        return { ok: true, hidden: true, usedBy: users.size, usedIn };
      }
    }
    if (!isInside(path)) warn(`${OUTSIDE} 곁 파일은 안 지우고 목록에서만 뺍니다: ${path}`);
    else {
      const isGone = slot !== 'file' || (await isTrashed(path));
      if (!isGone || !deleteFile(kind, path)) return failed('not-removed');
    }
    hidden.setHidden(kind, file, false);
    return { ok: true, removed: true };
  }

  function hiddenTarget(key: string) {
    const kind = LIBRARY_KINDS.find((each) => each !== 'fonts' && key.startsWith(`${each}/`));
    const file = key.slice(key.indexOf('/') + 1);
    if (!kind || !isListedName(kind, file)) return [];
    const path = join(dirOf(kind), file);
    return [{ key, kind, path, slot: slotOf(path), needles: needlesOf({ kind, file, path }) }];
  }

  /** Returns which of the given files something names, or the reason why this can't be determined. */
  async function findUsed(needles: string[][], busy: () => boolean): Promise<Set<string> | string> {
    if (!existsSync(projectsDir)) return 'projects-missing';
    const used = new Set<string>();
    if (needles.length === 0) return used;
    const findIn = pathFinder(needles.flat());
    let doubt: string | null = null;
    await eachUsageFile((each) => {
      if (each.problem || busy()) {
        doubt = each.problem ? `${each.problem}:${each.label}` : 'busy';
        return false;
      }
      for (const needle of findIn(each.data)) used.add(needle);
      return !needles.every((ofFile) => ofFile.some((needle) => used.has(needle)));
    });
    return doubt ?? used;
  }

  /** Moves hidden files to the trash that nothing names any more. Runs once at the start. */
  async function sweepHidden(busy: () => boolean): Promise<HiddenSweepResult> {
    const keys = [...hidden.read()];
    const unchanged = (reason: string | null) => ({ removed: [], dropped: [], kept: keys, reason });
    if (keys.length === 0) return unchanged(null);
    if (!isInside(dirOf('layers'))) return unchanged('outside-user-data');

    const targets = keys.flatMap(hiddenTarget);
    const present = targets.filter(({ slot }) => slot === 'file');
    const used = await findUsed(
      present.map(({ needles }) => needles),
      busy,
    );
    if (typeof used === 'string') return unchanged(used);
    if (busy()) return unchanged('busy');

    const [removed, dropped]: [string[], string[]] = [[], []];
    for (const { key, kind, path, slot, needles } of targets) {
      // Other code may have run while the last file was moved. A file that it uses now mustn't go.
      if (busy()) break;
      if (!hidden.read().has(key) || slot === 'other' || slotOf(path) !== slot) continue;
      if (slot === 'missing') dropped.push(key);
      else if (needles.some((needle) => used.has(needle))) continue;
      else if (!isInside(path)) warn(`${OUTSIDE} 숨긴 파일을 안 지웁니다: ${path}`);
      // It may be paid for, and the user has only taken it out of the film that it was kept for.
      else if ((await isTrashed(path)) && deleteFile(kind, path)) removed.push(key);
    }
    const gone = new Set([...removed, ...dropped]);
    if (gone.size > 0) hidden.write(new Set([...hidden.read()].filter((key) => !gone.has(key))));
    return { removed, dropped, kept: keys.filter((key) => !gone.has(key)), reason: null };
  }

  return { remove, sweepHidden };
}
