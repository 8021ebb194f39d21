import { randomUUID } from 'node:crypto';
import { constants, copyFile } from 'node:fs/promises';
import { basename, dirname } from 'node:path';
import { fileExists } from '#kit/file-facts.ts';
import { isHeld, rename, rm } from '#kit/patient-files.ts';
import { chooseExportPath } from './export-name.ts';
import { replaceTempPath } from './replace-export.ts';

const freePathBeside = (path: string) =>
  chooseExportPath({
    dir: dirname(path),
    // The held file may have a number already.
    fileName: basename(path).replace(/ \(\d{1,3}\)(?=\.\w+$)/, ''),
    exists: fileExists,
    ownerOf: async () => null,
  });

/**
 * Writes what the user saves, and returns its path. An existing file at the wanted path stays intact until the new one
 * is complete. If another program keeps the old one open, the new one gets the next free name. `isNew` tells that the
 * wanted name was free when it was chosen. A file that has taken it since then stays, too.
 */
export async function saveThrough(
  wanted: string,
  write: (temporaryPath: string) => Promise<unknown>,
  isNew = false,
): Promise<string> {
  const temporaryPath = replaceTempPath(wanted, randomUUID());
  try {
    await write(temporaryPath);
    try {
      const path = isNew && (await fileExists(wanted)) ? await freePathBeside(wanted) : wanted;
      await rename(temporaryPath, path);
      return path;
    } catch (error) {
      if (!isHeld(error)) throw error;
      const free = await freePathBeside(wanted);
      await rename(temporaryPath, free);
      return free;
    }
  } catch (error) {
    await rm(temporaryPath, { force: true });
    throw error;
  }
}

/** Copies a finished film or picture from its work folder to the place that the user chose. Returns its path. */
export const saveFinishedFile = (finished: string, wanted: string, isNew?: boolean): Promise<string> =>
  saveThrough(wanted, (path) => copyFile(finished, path, constants.COPYFILE_FICLONE), isNew);
