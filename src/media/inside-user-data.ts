import { realpathSync } from 'node:fs';
import { dirname } from 'node:path';
import { isPathInside } from '#kit/path-inside.ts';

/** Whether the folder that holds a file really lies in the user-data folder, links followed. False in any doubt. */
export function folderInsideUserData(userDataDir: string, filePath: string): boolean {
  try {
    return isPathInside(realpathSync.native(userDataDir), realpathSync.native(dirname(filePath)));
  } catch {
    return false;
  }
}
