import { lstat, readdir } from 'node:fs/promises';
import { rm, rmdir } from '#kit/patient-files.ts';
import { failed } from '#shared/answer.ts';
import { projectDir, TIMELINE_DIR, timelineDir } from './project-id.ts';

/**
 * Options for deleting. They try again, because a program that is ending or a virus scanner may still have a file open.
 */
export const PATIENT = { recursive: true, maxRetries: 5, retryDelay: 100 } as const;

async function isTimelineOnly(dir: string): Promise<boolean> {
  try {
    if (!(await lstat(dir)).isDirectory()) return false;
    const entries = await readdir(dir, { withFileTypes: true });
    return entries.every((entry) => entry.isDirectory() && entry.name === TIMELINE_DIR);
  } catch {
    return false;
  }
}

/** Deletes the folder of a project of which only the timeline is left. */
export async function dropFolderIfGone(rootDir: string, id: string) {
  const kept = { ok: true as const, dropped: false };
  const dir = projectDir(rootDir, id);
  if (!(await isTimelineOnly(dir))) return kept;
  try {
    await rm(timelineDir(rootDir, id), { ...PATIENT, force: true });
    // Deletes only an empty folder, so that files that appeared in the meantime stay.
    await rmdir(dir);
  } catch (error) {
    const { code = '' } = error as NodeJS.ErrnoException;
    return ['ENOTEMPTY', 'EEXIST', 'ENOENT'].includes(code) ? kept : failed('busy');
  }
  return { ok: true as const, dropped: true };
}
