import { chmodSync, lstatSync, mkdirSync } from 'node:fs';

const OWNER_ONLY = 0o700;

/**
 * Makes sure of a folder that no other account can enter, in a place where all may write. False when it can't be made,
 * or when a link or somebody else's folder stands there.
 */
export function claimPrivateFolder(path: string): boolean {
  try {
    mkdirSync(path, { recursive: true, mode: OWNER_ONLY });
    const entry = lstatSync(path);
    // Windows has no such owners and modes; there each account has a temporary folder of its own.
    if (!process.getuid) return entry.isDirectory();
    if (!entry.isDirectory() || entry.uid !== process.getuid()) return false;
    if ((entry.mode & 0o777) !== OWNER_ONLY) chmodSync(path, OWNER_ONLY);
    return true;
  } catch {
    return false;
  }
}
