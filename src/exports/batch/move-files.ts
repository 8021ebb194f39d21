/**
 * Moves files that this run of the application made. It never overwrites a file, and leaves the source unchanged when
 * moving fails.
 */
import { constants, copyFile, realpath } from 'node:fs/promises';
import { basename, dirname, format, parse, resolve } from 'node:path';
import { flushFile } from '#kit/atomic-file.ts';
import { fileExists, fileSize } from '#kit/file-facts.ts';
import { rename, rm } from '#kit/patient-files.ts';
import { getUniqueOutputPath } from '#media/export-name.ts';
import type { MoveFailure } from './requests.ts';

const files = { rename, copyFile, rm };

interface MoveServices {
  /** The real path of a file that may be moved; null for others. */
  isOurs(path: string): Promise<string | null>;
  fs?: typeof files;
}

export interface MovedFile {
  from: string;
  fromReal: string;
  to: string;
}

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code;

/** Moves a file, and returns whether it is at its new place. */
async function moveFile(fs: NonNullable<MoveServices['fs']>, from: string, to: string): Promise<boolean> {
  try {
    await fs.rename(from, to);
    return true;
  } catch (error) {
    if (codeOf(error) !== 'EXDEV') return false;
  }
  try {
    await fs.copyFile(from, to, constants.COPYFILE_EXCL);
    const size = await fileSize(from);
    if (size > 0 && size !== (await fileSize(to))) throw new Error('the copy was cut short');
    await flushFile(to);
    await fs.rm(from, { force: true });
    return true;
  } catch (error) {
    // When the target already existed, it belongs to someone else and must stay.
    if (codeOf(error) !== 'EEXIST') await fs.rm(to, { force: true }).catch(() => {});
    return false;
  }
}

/**
 * Moves files into a folder. Files that are already in it count as moved. Each is followed before the next one moves, since
 * moving many to another disk takes long, and whatever is cut off must not lose those that have arrived.
 */
export async function moveMadeFiles(
  paths: unknown,
  folder: string,
  { isOurs, fs = files }: MoveServices,
  follow?: (file: MovedFile) => Promise<unknown>,
) {
  const moved: MovedFile[] = [];
  const failed: MoveFailure[] = [];
  const wanted = [
    ...new Set<string>(Array.isArray(paths) ? paths.filter((path) => path && typeof path === 'string') : []),
  ];
  const realFolder = await realpath(folder).catch(() => resolve(folder));
  for (const from of wanted) {
    const fromReal = await isOurs(from);
    if (!fromReal) {
      failed.push({ from, reason: 'unknown' });
      continue;
    }
    const isThere = dirname(fromReal) === realFolder;
    const to = isThere
      ? fromReal
      : await getUniqueOutputPath(folder, basename(fromReal), { exists: fileExists });
    if (isThere || (await moveFile(fs, fromReal, to))) {
      moved.push({ from, fromReal, to });
      await follow?.({ from, fromReal, to });
    } else failed.push({ from, reason: 'failed' });
  }
  return { moved, failed };
}

const stillOf = (video: string) => format({ dir: dirname(video), name: parse(video).name, ext: '.png' });

/** Moves the thumbnail with the same name together with its film. */
export async function moveSidecarThumbnail(
  videoFrom: string,
  videoTo: string,
  { isOurs, fs = files }: MoveServices,
): Promise<{ status: 'none' | 'failed' } | { status: 'moved'; fromReal: string; to: string }> {
  const fromReal = await isOurs(stillOf(videoFrom));
  if (!fromReal || (await fileSize(fromReal)) === 0) return { status: 'none' };
  const to = stillOf(videoTo);
  const isMoved = !(await fileExists(to)) && (await moveFile(fs, fromReal, to));
  return isMoved ? { status: 'moved', fromReal, to } : { status: 'failed' };
}
