import { realpathSync } from 'node:fs';
import { dirname } from 'node:path';
import { isPathInside } from '#kit/path-inside.ts';

/**
 * Whether a file's folder really lies in the user-data folder after links are followed. Returns false when this can't
 * be determined.
 */
export function folderInsideUserData(userDataDir: string, filePath: string): boolean {
  try {
    return isPathInside(realpathSync.native(userDataDir), realpathSync.native(dirname(filePath)));
  } catch {
    return false;
  }
}
