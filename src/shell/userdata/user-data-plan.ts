import { basename, dirname, join, resolve } from 'node:path';
import type { Brand } from '#shared/brand.ts';
import type { FolderProbe } from './folder-probe.ts';
import type { MovedMarker, MoveResult } from './move-user-data.ts';

/** For this long after a move, the page explains why the user has to sign in again. */
const RELOGIN_WINDOW_MS = 7 * 24 * 60 * 60 * 1000;

export interface UserDataPlace {
  /** Folder of an isolated run. */
  isolated: string | null;
  isPackaged: boolean;
}

/** Returns null for a development run, which keeps its default folder. */
export function fixedUserDataDir(
  { isolated, isPackaged }: UserDataPlace,
  appData: string,
  userDataName: string,
): string | null {
  return isolated ?? (isPackaged ? join(appData, userDataName) : null);
}

/**
 * Returns the folders of earlier versions, which lie beside the current one. Names that differ only in case are left
 * out, because on many disks they are the same folder.
 */
export function legacyCandidates(
  current: string,
  { isolated, isPackaged }: UserDataPlace,
  { userDataName, legacyUserDataNames }: Pick<Brand, 'userDataName' | 'legacyUserDataNames'>,
): string[] {
  if (basename(current) !== userDataName || !(isPackaged || isolated !== null)) return [];
  const seen = new Set([userDataName.toLowerCase()]);
  const names = legacyUserDataNames.filter((name) => {
    const isNew = name !== '' && !/[/\\]/.test(name) && !seen.has(name.toLowerCase());
    if (isNew) seen.add(name.toLowerCase());
    return isNew;
  });
  return names.map((name) => join(dirname(current), name));
}

type UserDataPlan =
  | { action: 'none' }
  | { action: 'move'; from: string }
  | { action: 'blocked'; from: string; reason: 'both-have-data' | 'old-running' };

/**
 * `movedFrom` is the folder whose data was moved before. Files that the earlier application has created there since
 * don't count as data.
 */
export function planUserDataMove(
  current: string,
  candidates: readonly string[],
  probe: FolderProbe,
  movedFrom: string | null,
): UserDataPlan {
  const from = candidates.find((folder) => {
    const relaunched = movedFrom !== null && resolve(folder) === resolve(movedFrom);
    return probe.exists(folder) && probe.hasData(folder, { relaunched });
  });
  if (from === undefined) return { action: 'none' };
  // The application is already running, so this start will end when it tries to take the lock.
  if (probe.exists(current) && probe.lockAlive(current)) return { action: 'none' };
  // Two folders with data are never merged.
  if (probe.exists(current) && probe.hasData(current)) {
    return { action: 'blocked', from, reason: 'both-have-data' };
  }
  return probe.lockAlive(from)
    ? { action: 'blocked', from, reason: 'old-running' }
    : { action: 'move', from };
}

/** Whether the application starts, and what the user is told. */
export type UserDataStartup =
  { start: true; moved?: true } | { start: true; notice: 'both-have-data'; from: string } | BlockedStartup;

export type BlockedStartup =
  | { start: false; reason: 'old-running'; from: string }
  | { start: false; reason: 'move-failed'; from: string; code: string };

export function userDataStartup(plan: UserDataPlan, result?: MoveResult): UserDataStartup {
  if (plan.action === 'none') return { start: true };
  const { from } = plan;
  if (plan.action === 'blocked') {
    return plan.reason === 'both-have-data'
      ? { start: true, notice: plan.reason, from }
      : { start: false, reason: plan.reason, from };
  }
  if (result?.ok) return { start: true, moved: true };
  // Another start has moved the folder meanwhile.
  if (result?.reason === 'gone') return { start: true };
  return { start: false, reason: 'move-failed', from, code: result?.reason ?? '' };
}

interface NoteFacts {
  startup: UserDataStartup;
  marker: MovedMarker | null;
  now: number;
  signedIn: boolean;
  /** True when the session encrypted by the earlier application is still set aside. */
  sessionAside: boolean;
}

/** Returns which message about the move the page shows, if any. */
export function userDataNoteKind(facts: NoteFacts): 'both-have-data' | 'relogin' | null {
  const { startup, marker, now, signedIn, sessionAside } = facts;
  if ('notice' in startup) return startup.notice;
  if (!marker || signedIn || !sessionAside || marker.signedInAt || marker.signedOutAt) return null;
  const age = now - Date.parse(marker.at);
  return age >= 0 && age <= RELOGIN_WINDOW_MS ? 'relogin' : null;
}
