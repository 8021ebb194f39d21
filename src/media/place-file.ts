import { randomUUID } from 'node:crypto';
import { constants, copyFile } from 'node:fs/promises';
import { replaceThrough } from '#kit/atomic-file.ts';
import { replaceTempPath } from './replace-export.ts';

/**
 * Copies a finished film or picture from its work folder to the place that the user chose. An existing file there stays
 * intact until the new one is complete.
 */
export function placeFinishedFile(finished: string, outputPath: string): Promise<void> {
  return replaceThrough(outputPath, replaceTempPath(outputPath, randomUUID()), (beside) =>
    copyFile(finished, beside, constants.COPYFILE_FICLONE),
  );
}
