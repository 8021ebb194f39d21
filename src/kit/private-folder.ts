import { chmodSync, lstatSync, mkdirSync } from 'node:fs';

const OWNER_ONLY = 0o700;

/**
 * Creates or checks a folder that no other account can enter, inside a folder that everyone may write to. False when it
 * can't be created, or when a link or another account's folder has that name.
 */
export function claimPrivateFolder(path: string): boolean {
  try {
    mkdirSync(path, { recursive: true, mode: OWNER_ONLY });
    const entry = lstatSync(path);
    // Windows doesn't have such owners and modes, but every account there has its own temporary folder.
    if (!process.getuid) return entry.isDirectory();
    if (!entry.isDirectory() || entry.uid !== process.getuid()) return false;
    if ((entry.mode & 0o777) !== OWNER_ONLY) chmodSync(path, OWNER_ONLY);
    return true;
  } catch {
    return false;
  }
}
