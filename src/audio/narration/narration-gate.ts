import { realpathSync, statSync } from 'node:fs';
import { dirname, resolve } from 'node:path';
import { isPathInside } from '#kit/path-inside.ts';

/** The narrations that may be read lie in one folder. */
export function createNarrationGate({ getTtsDir }: { getTtsDir: () => string }) {
  return {
    /** Whether it is a file of the narration folder, wherever links lead. */
    isNarrationPathAllowed(path: unknown): path is string {
      if (typeof path !== 'string' || !path) return false;
      try {
        const file = realpathSync(path);
        return isPathInside(realpathSync(getTtsDir()), file) && statSync(file).isFile();
      } catch {
        return false;
      }
    },

    /** Tells a narration that was deleted from a path of somewhere else: the file need not exist. */
    isInTtsDir: (path: unknown): path is string =>
      typeof path === 'string' && path !== '' && dirname(resolve(path)) === resolve(getTtsDir()),
  };
}
