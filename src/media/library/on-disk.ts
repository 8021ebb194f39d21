import { lstatSync, readdirSync } from 'node:fs';
import { utimes } from 'node:fs/promises';
import { basename, dirname } from 'node:path';

/**
 * What stands under a name. "file" is a plain file of that very name. A folder, a link, any doubt, and a file that the
 * volume finds under another case or another Unicode form are "other": the scan for uses compares letter for letter,
 * so nothing of that kind is ever deleted or written over.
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

/** The shelf shows first what was added last, also when it was there already. */
export function markAddedNow(path: string): Promise<void> {
  const now = new Date();
  return utimes(path, now, now).catch(() => {});
}
