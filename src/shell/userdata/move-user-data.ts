import { join } from 'node:path';
import { replacePrivateFileSync, temporaryPathOf } from '#kit/atomic-file.ts';
import { fileStamp } from '#shared/local-time.ts';
import { asRecord, listOf } from '#shared/record.ts';
import { dirHasData, type FolderProbe, type Fs, userDataFs } from './folder-probe.ts';
import { renamePathsSync } from './moved-paths.ts';

/** File in a moved folder that tells where the folder came from. */
const MOVED_MARKER = 'userdata-moved.json';
/** File that tells where the folder was when its files were given their paths. */
const PLACE = 'data-place.json';
/**
 * File with the encrypted sign-in, and the name under which a sign-in is kept that only the earlier application can
 * decrypt.
 */
const SESSION = 'auth-session.bin';
export const MOVED_SESSION = 'auth-session.moved.bin';

export interface MovedMarker {
  from: string;
  at: string;
  appVersion?: string;
  /** True when the moved folder contained an encrypted sign-in. */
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

/**
 * On Windows, the key for the sign-in is stored in the folder. On other systems it belongs to the application's name.
 */
const sealsByName = (platform: NodeJS.Platform) => platform !== 'win32';

const reasonOf = (error: unknown, otherwise: string) => (error as NodeJS.ErrnoException).code || otherwise;

/** Returns whether the work succeeded. A failure is ignored, because it must not undo a completed move. */
function attempt(work: () => void): boolean {
  try {
    work();
    return true;
  } catch {
    return false;
  }
}

/** Returns null when the file is missing, damaged or incomplete. */
export function readMovedMarker(folder: string, fs: Fs = userDataFs): MovedMarker | null {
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

/** Moves the folder of an earlier version with a single rename, so that it is never moved partly. */
export function moveUserDataSync(
  from: string,
  to: string,
  appVersion: string,
  { fs = userDataFs, now = Date.now, platform = process.platform }: MoveOptions = {},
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
  // Another start may have written into the folder meanwhile, and these files must stay.
  if (aside) {
    attempt(() => {
      if (!dirHasData(aside, {}, fs)) fs.rmSync(aside, { recursive: true });
    });
  }
  return { ok: true, marker: join(to, MOVED_MARKER) };
}

/** Returns all places that files in the folder may still name. None when the record is missing or damaged. */
function readPlaces(folder: string, fs: Fs): string[] {
  try {
    const { path, begun } = asRecord(JSON.parse(fs.readFileSync(join(folder, PLACE), 'utf8'))) ?? {};
    return [path, ...listOf(begun)].filter(
      (place): place is string => typeof place === 'string' && place !== '',
    );
  } catch {
    return [];
  }
}

/**
 * Has the files in the folder name each other by their present paths, whoever has moved it, for example to a new computer
 * with another user name. What fails is tried again at the next start. Only the run that holds the folder may call this.
 */
export function followMoveSync(folder: string, fs: Fs = userDataFs): void {
  const places = readPlaces(folder, fs);
  if (places.length === 1 && places[0] === folder) return;
  if (places.length === 0) places.push(readMovedMarker(folder, fs)?.from ?? folder);
  const others = places.filter((place) => place !== folder);
  const path = join(folder, PLACE);
  const note = ([first, ...begun]: string[]) =>
    replacePrivateFileSync(path, JSON.stringify({ path: first, begun }), temporaryPathOf(path));
  attempt(() => {
    // The folder may be moved again while only some of its files have the present paths.
    note([...others, folder]);
    if (others.map((place) => renamePathsSync(place, folder, fs)).every(Boolean)) note([folder]);
  });
}

type RollbackResult =
  | { ok: true; restoredAuth: boolean; leftover?: string }
  | { ok: false; restoredAuth: false; reason: string; leftover?: string; leftoverFrom?: string };

/** Undoes a move. The application never calls this itself. */
export function rollbackUserDataSync(
  to: string,
  probe: FolderProbe,
  { fs = userDataFs, now = Date.now, platform = process.platform }: MoveOptions = {},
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
    const name = `${from}.leftover-${fileStamp(now())}`;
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

  if (readPlaces(from, fs).length > 0) followMoveSync(from, fs);
  attempt(() => fs.rmSync(join(from, MOVED_MARKER)));
  const session = join(from, SESSION);
  const restoredAuth =
    fs.existsSync(join(from, MOVED_SESSION)) &&
    attempt(() => fs.renameSync(join(from, MOVED_SESSION), session));
  // The earlier application can't decrypt a sign-in of the newer one, so the file is removed.
  if (!restoredAuth && sealsByName(platform) && marker.sealed === false) {
    attempt(() => fs.rmSync(session, { force: true }));
  }
  return { ok: true, restoredAuth, ...(leftover !== undefined && { leftover }) };
}

/** Notes the first sign-in after a move. From then on, a missing session means that the user signed out. */
export function markSignedIn(folder: string, now = Date.now(), fs: Fs = userDataFs): boolean {
  const marker = readMovedMarker(folder, fs);
  if (!marker || marker.signedInAt) return false;
  return writeMovedMarker(folder, { ...marker, signedInAt: new Date(now).toISOString() }, fs);
}

/** Signing out also removes the session that was set aside during the move, because the server may still accept it. */
export function markSignedOut(
  folder: string,
  now = Date.now(),
  platform = process.platform,
  fs: Fs = userDataFs,
): boolean {
  const marker = readMovedMarker(folder, fs);
  if (!marker) return false;
  const removed = attempt(() => fs.rmSync(join(folder, MOVED_SESSION), { force: true }));
  const sealed = removed && sealsByName(platform) ? false : marker.sealed;
  return writeMovedMarker(folder, { ...marker, sealed, signedOutAt: new Date(now).toISOString() }, fs);
}
