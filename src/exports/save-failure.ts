/** Errors with the place of a file, in words that help the user. */
import { access, constants, stat } from 'node:fs/promises';
import { isAbsolute } from 'node:path';
import { tryWritingInto } from '#kit/file-facts.ts';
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
  await tryWritingInto(folder).catch((error: unknown) => {
    // A full disk has its own explanation.
    throw errorFailCode(error) === 'space' ? error : new Error(FOLDER_GONE_TEXT);
  });
}

/**
 * Waits for work that writes into a folder. If it fails and the folder is gone, for example because its disk was
 * removed, that is reported as the reason.
 */
export const savingInto = <Result>(folder: string, work: Promise<Result>): Promise<Result> =>
  work.catch(async (error: unknown) => {
    await requireFolder(folder);
    throw error;
  });

/** The cause of an error, for results that don't contain its text. */
export function causeOf(error: unknown): { cause?: SaveCause } {
  if (error instanceof Error && error.message === FOLDER_GONE_TEXT) return { cause: 'folder-gone' };
  return errorFailCode(error) === 'space' ? { cause: 'space' } : {};
}
