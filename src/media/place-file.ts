import { randomUUID } from 'node:crypto';
import { constants, copyFile } from 'node:fs/promises';
import { replaceThrough } from '#kit/atomic-file.ts';
import { replaceTempPath } from './replace-export.ts';

/**
 * Copies a finished film or picture out of its work folder to the place that the user chose. An earlier file there
 * stays whole until the new one stands there.
 */
export function placeFinishedFile(finished: string, outputPath: string): Promise<void> {
  return replaceThrough(outputPath, replaceTempPath(outputPath, randomUUID()), (beside) =>
    copyFile(finished, beside, constants.COPYFILE_FICLONE),
  );
}
