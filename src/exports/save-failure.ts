/** What went wrong with the place of a file, in words that the user can act on. */
import { access, constants, stat } from 'node:fs/promises';
import { isAbsolute } from 'node:path';
import { errorFailCode } from '#shared/fail-codes.ts';
import { FOLDER_GONE_TEXT, type SaveCause } from '#shared/save-cause.ts';

export async function isUsableFolder(path: unknown): Promise<boolean> {
  if (typeof path !== 'string' || !isAbsolute(path)) return false;
  try {
    await access(path, constants.W_OK);
    return (await stat(path)).isDirectory();
  } catch {
    return false;
  }
}

export async function requireFolder(folder: string): Promise<void> {
  if (!(await isUsableFolder(folder))) throw new Error(FOLDER_GONE_TEXT);
}

/** When the work fails and its folder is gone, as with a disk that was pulled, that is the better reason. */
export const savingInto = <Result>(folder: string, work: Promise<Result>): Promise<Result> =>
  work.catch(async (error: unknown) => {
    await requireFolder(folder);
    throw error;
  });

/** For answers that tell of a failure without its text. */
export function causeOf(error: unknown): { cause?: SaveCause } {
  if (error instanceof Error && error.message === FOLDER_GONE_TEXT) return { cause: 'folder-gone' };
  return errorFailCode(error) === 'space' ? { cause: 'space' } : {};
}
