import * as nodeFs from 'node:fs';
import { join } from 'node:path';
import { asRecord } from '#shared/record.ts';
import { dirHasData, type FolderProbe, type Fs } from './folder-probe.ts';

/** Lies in a folder that was moved, and tells where it came from. */
const MOVED_MARKER = 'userdata-moved.json';
/** The sealed sign-in, and the name under which one is kept that only the earlier application can open. */
const SESSION = 'auth-session.bin';
export const MOVED_SESSION = 'auth-session.moved.bin';

export interface MovedMarker {
  from: string;
  at: string;
  appVersion?: string;
  /** The moved folder held a sealed sign-in. */
  sealed?: boolean;
  signedInAt?: string;
  signedOutAt?: string;
}

export type MoveResult = { ok: true; marker: string } | { ok: false; reason: string };

interface MoveOptions {
  fs?: Fs;
  now?: () => number;
  platform?: NodeJS.Platform;
}

/** On Windows the key that seals the sign-in lies in the folder; elsewhere it belongs to the application's name. */
const sealsByName = (platform: NodeJS.Platform) => platform !== 'win32';

const reasonOf = (error: unknown, otherwise: string) => (error as NodeJS.ErrnoException).code || otherwise;

/** Answers whether it succeeded: what is tried here is never worth losing a completed move for. */
function attempt(work: () => void): boolean {
  try {
    work();
    return true;
  } catch {
    return false;
  }
}

/** Null for a marker that is missing, broken or lacks what it is there for. */
export function readMovedMarker(folder: string, fs: Fs = nodeFs): MovedMarker | null {
  try {
    const marker = asRecord(JSON.parse(fs.readFileSync(join(folder, MOVED_MARKER), 'utf8')));
    const isValid = typeof marker?.from === 'string' && marker.from !== '' && typeof marker.at === 'string';
    return isValid ? (marker as unknown as MovedMarker) : null;
  } catch {
    return null;
  }
}

function writeMovedMarker(folder: string, marker: MovedMarker, fs: Fs): boolean {
  const path = join(folder, MOVED_MARKER);
  const temporary = `${path}.tmp`;
  const written = attempt(() => {
    fs.writeFileSync(temporary, `${JSON.stringify(marker)}\n`);
    fs.renameSync(temporary, path);
  });
  if (!written) attempt(() => fs.rmSync(temporary, { force: true }));
  return written;
}

/** Moves an earlier version's folder by one rename: whole, or not at all. */
export function moveUserDataSync(
  from: string,
  to: string,
  appVersion: string,
  { fs = nodeFs, now = Date.now, platform = process.platform }: MoveOptions = {},
): MoveResult {
  if (!fs.existsSync(from)) return { ok: false, reason: 'gone' };
  const aside = fs.existsSync(to) ? `${to}.empty-${now()}` : null;
  try {
    if (aside) fs.renameSync(to, aside);
  } catch (error) {
    return { ok: false, reason: reasonOf(error, 'aside-failed') };
  }
  try {
    fs.renameSync(from, to);
  } catch (error) {
    if (aside) attempt(() => fs.renameSync(aside, to));
    return { ok: false, reason: reasonOf(error, 'rename-failed') };
  }

  const session = join(to, SESSION);
  const sealed = fs.existsSync(session);
  if (sealed && sealsByName(platform)) attempt(() => fs.renameSync(session, join(to, MOVED_SESSION)));
  writeMovedMarker(to, { from, at: new Date(now()).toISOString(), appVersion, sealed }, fs);
  // Another start may have written into it in the meantime: that stays.
  if (aside) {
    attempt(() => {
      if (!dirHasData(aside, {}, fs)) fs.rmSync(aside, { recursive: true });
    });
  }
  return { ok: true, marker: join(to, MOVED_MARKER) };
}

type RollbackResult =
  | { ok: true; restoredAuth: boolean; leftover?: string }
  | { ok: false; restoredAuth: false; reason: string; leftover?: string; leftoverFrom?: string };

/** `YYYYMMDD-HHMMSS` in the time zone of whoever looks at the folder. */
function localStamp(time: number): string {
  const date = new Date(time - new Date(time).getTimezoneOffset() * 60_000);
  return date.toISOString().slice(0, 19).replaceAll(/[-:]/g, '').replace('T', '-');
}

/** Undoes a move. The application never does this itself. */
export function rollbackUserDataSync(
  to: string,
  probe: FolderProbe,
  { fs = nodeFs, now = Date.now, platform = process.platform }: MoveOptions = {},
): RollbackResult {
  const fail = (reason: string, rest = {}): RollbackResult => ({
    ok: false,
    restoredAuth: false,
    reason,
    ...rest,
  });
  const marker = readMovedMarker(to, fs);
  if (!marker) return fail('nothing');
  const { from } = marker;
  if (probe.lockAlive(to)) return fail('new-running');

  let leftover: string | undefined;
  if (fs.existsSync(from)) {
    if (probe.lockAlive(from)) return fail('old-running');
    if (probe.hasData(from, { relaunched: true })) return fail('old-exists');
    const name = `${from}.leftover-${localStamp(now())}`;
    leftover = name;
    for (let copy = 2; fs.existsSync(leftover); copy++) leftover = `${name}-${copy}`;
    try {
      fs.renameSync(from, leftover);
    } catch (error) {
      return fail(reasonOf(error, 'aside-failed'));
    }
  }
  try {
    fs.renameSync(to, from);
  } catch (error) {
    const lost = leftover !== undefined && !attempt(() => fs.renameSync(leftover, from));
    return fail(reasonOf(error, 'rename-failed'), lost ? { leftover, leftoverFrom: from } : {});
  }

  attempt(() => fs.rmSync(join(from, MOVED_MARKER)));
  const session = join(from, SESSION);
  const restoredAuth =
    fs.existsSync(join(from, MOVED_SESSION)) &&
    attempt(() => fs.renameSync(join(from, MOVED_SESSION), session));
  // A sign-in that the newer application sealed is of no use to the earlier one.
  if (!restoredAuth && sealsByName(platform) && marker.sealed === false) {
    attempt(() => fs.rmSync(session, { force: true }));
  }
  return { ok: true, restoredAuth, ...(leftover !== undefined && { leftover }) };
}

/** From the first sign-in on, a missing session means sign-out and no longer the move. */
export function markSignedIn(folder: string, now = Date.now(), fs: Fs = nodeFs): boolean {
  const marker = readMovedMarker(folder, fs);
  if (!marker || marker.signedInAt) return false;
  return writeMovedMarker(folder, { ...marker, signedInAt: new Date(now).toISOString() }, fs);
}

/** A session that was set aside may still be valid at the server, so signing out removes it, too. */
export function markSignedOut(
  folder: string,
  now = Date.now(),
  platform = process.platform,
  fs: Fs = nodeFs,
): boolean {
  const marker = readMovedMarker(folder, fs);
  if (!marker) return false;
  const removed = attempt(() => fs.rmSync(join(folder, MOVED_SESSION), { force: true }));
  const sealed = removed && sealsByName(platform) ? false : marker.sealed;
  return writeMovedMarker(folder, { ...marker, sealed, signedOutAt: new Date(now).toISOString() }, fs);
}
