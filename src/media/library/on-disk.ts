import { lstatSync, readdirSync } from 'node:fs';
import { utimes } from 'node:fs/promises';
import { basename, dirname } from 'node:path';

/**
 * Returns what a path points to. "file" is a regular file with exactly this name. Folders, links, doubtful cases, and
 * files found only under another case or Unicode form are "other". They are never deleted or overwritten, because the
 * search for uses compares names exactly.
 */
export function slotOf(path: string): 'file' | 'missing' | 'other' {
  try {
    const stats = lstatSync(path, { throwIfNoEntry: false });
    if (!stats) return 'missing';
    return stats.isFile() && readdirSync(dirname(path)).includes(basename(path)) ? 'file' : 'other';
  } catch {
    return 'other';
  }
}

/** Updates the file's time, because the library lists the latest addition first, even if the file was there already. */
export function markAddedNow(path: string): Promise<void> {
  const now = new Date();
  return utimes(path, now, now).catch(() => {});
}
