import { realpathSync, statSync } from 'node:fs';
import { dirname, resolve } from 'node:path';
import { isPathInside } from '#kit/path-inside.ts';

/** Decides which narrations may be read. They are all in one folder. */
export function createNarrationGate({ getTtsDir }: { getTtsDir: () => string }) {
  return {
    /** Whether the path leads to a file in the narration folder after links are followed. */
    isNarrationPathAllowed(path: unknown): path is string {
      if (typeof path !== 'string' || !path) return false;
      try {
        const file = realpathSync(path);
        return isPathInside(realpathSync(getTtsDir()), file) && statSync(file).isFile();
      } catch {
        return false;
      }
    },

    /** Distinguishes a deleted narration from a path elsewhere, so the file needn't exist. */
    isInTtsDir: (path: unknown): path is string =>
      typeof path === 'string' && path !== '' && dirname(resolve(path)) === resolve(getTtsDir()),
  };
}
