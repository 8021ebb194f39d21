/**
 * Renames and removes files. Windows refuses both while any program has the file open: a virus scanner, OneDrive, the
 * search index or a player. So there they are tried again for a while. All code uses these functions instead of Node's
 * own, which the lint rules refuse.
 */
import * as sync from 'node:fs';
import * as files from 'node:fs/promises';
import { resolve, sep } from 'node:path';
import type { Readable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';

const isWindows = process.platform === 'win32';
const HELD = ['EPERM', 'EACCES', 'EBUSY'];
/** How many milliseconds others get to close a file. */
const PATIENCE_MS = 5000;
/** Synchronous calls stop the whole process while they wait. */
const SYNC_PATIENCE_MS = 500;
const FIRST_REST_MS = 5;
const LONGEST_REST_MS = 200;

/** Whether an error means that another program has the file open, or that the user may not change it. */
export const isHeld = (error: unknown) => HELD.includes((error as NodeJS.ErrnoException | null)?.code ?? '');

/** Windows takes capital and small letters for the same. */
const keyOf = (path: string) => resolve(path).toLowerCase();
const openReads = new Map<Readable, string>();

/** Ends the stream as soon as its file is to be renamed, replaced or removed, where the system asks for that. */
export function yieldRead(path: string, read: Readable): void {
  if (!isWindows) return;
  openReads.set(read, keyOf(path));
  read.once('close', () => openReads.delete(read));
}

function endReads(paths: readonly string[]): void {
  for (const key of openReads.size > 0 ? paths.map(keyOf) : []) {
    for (const [read, path] of openReads) if (path === key || path.startsWith(key + sep)) read.destroy();
  }
}

/** Calls `act`, which changes the files at the paths, until nobody holds them. */
async function patiently<Result>(paths: readonly string[], act: () => Promise<Result>): Promise<Result> {
  const deadline = Date.now() + (isWindows ? PATIENCE_MS : 0);
  for (let restMs = FIRST_REST_MS; ; restMs = Math.min(2 * restMs, LONGEST_REST_MS)) {
    endReads(paths);
    try {
      return await act();
    } catch (error) {
      if (!isHeld(error) || Date.now() >= deadline) throw error;
      await wait(restMs);
    }
  }
}

function patientlySync<Result>(paths: readonly string[], act: () => Result): Result {
  const deadline = Date.now() + (isWindows ? SYNC_PATIENCE_MS : 0);
  for (let restMs = FIRST_REST_MS; ; restMs *= 2) {
    endReads(paths);
    try {
      return act();
    } catch (error) {
      if (!isHeld(error) || Date.now() >= deadline) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, restMs);
    }
  }
}

export const rename = (from: string, to: string) => patiently([from, to], () => files.rename(from, to));
export const rm = (path: string, options?: sync.RmOptions) =>
  patiently([path], () => files.rm(path, options));
export const rmdir = (path: string) => patiently([path], () => files.rmdir(path));

export const renameSync = (from: string, to: string) =>
  patientlySync([from, to], () => sync.renameSync(from, to));
export const rmSync = (path: string, options?: sync.RmOptions) =>
  patientlySync([path], () => sync.rmSync(path, options));
export const rmdirSync = (path: string) => patientlySync([path], () => sync.rmdirSync(path));
