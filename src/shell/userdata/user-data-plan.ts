import { basename, dirname, join, resolve } from 'node:path';
import type { Brand } from '#shared/brand.ts';
import type { FolderProbe } from './folder-probe.ts';
import type { MovedMarker, MoveResult } from './move-user-data.ts';

/** How long after a move the page explains why one sign-in more is needed. */
const RELOGIN_WINDOW_MS = 7 * 24 * 60 * 60 * 1000;

export interface UserDataPlace {
  /** The folder of an isolated run. */
  isolated: string | null;
  isPackaged: boolean;
}

/** Null for a development run, which keeps the folder that the desktop gives it. */
export function fixedUserDataDir(
  { isolated, isPackaged }: UserDataPlace,
  appData: string,
  userDataName: string,
): string | null {
  return isolated ?? (isPackaged ? join(appData, userDataName) : null);
}

/**
 * The folders of earlier versions, which lie beside the current one. Names that differ in case only are one
 * folder on many disks, and would be moved into themselves.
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

/** `movedFrom` is the folder that was moved already: what its application left there since is no data. */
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
  // This application runs already: this start will end at its lock.
  if (probe.exists(current) && probe.lockAlive(current)) return { action: 'none' };
  // Two sets of data are never mixed.
  if (probe.exists(current) && probe.hasData(current)) {
    return { action: 'blocked', from, reason: 'both-have-data' };
  }
  return probe.lockAlive(from)
    ? { action: 'blocked', from, reason: 'old-running' }
    : { action: 'move', from };
}

/** Whether this run starts, and what the user is told. */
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
  // Another start moved the folder in between.
  if (result?.reason === 'gone') return { start: true };
  return { start: false, reason: 'move-failed', from, code: result?.reason ?? '' };
}

interface NoteFacts {
  startup: UserDataStartup;
  marker: MovedMarker | null;
  now: number;
  signedIn: boolean;
  /** The session that was sealed under the earlier name still lies aside. */
  sessionAside: boolean;
}

/** What the page tells about the move, if anything. */
export function userDataNoteKind(facts: NoteFacts): 'both-have-data' | 'relogin' | null {
  const { startup, marker, now, signedIn, sessionAside } = facts;
  if ('notice' in startup) return startup.notice;
  if (!marker || signedIn || !sessionAside || marker.signedInAt || marker.signedOutAt) return null;
  const age = now - Date.parse(marker.at);
  return age >= 0 && age <= RELOGIN_WINDOW_MS ? 'relogin' : null;
}
