/**
 * Which files a clip may name. The page is never trusted for paths: links are followed, and whatever can't be found
 * lies outside.
 */
import { realpathSync } from 'node:fs';
import { join } from 'node:path';
import { isPathInside } from '#kit/path-inside.ts';

export interface LibraryFolders {
  /** The user's own pictures and videos. */
  getAssetsRootDir(): string;
  /** Backgrounds that the application brings along. */
  getBackgroundsDir(): string;
}

export type LibraryPaths = ReturnType<typeof createLibraryPaths>;

function liesIn(folder: string, path: string): boolean {
  try {
    return isPathInside(realpathSync(folder), realpathSync(path));
  } catch {
    return false;
  }
}

export function createLibraryPaths({ getAssetsRootDir, getBackgroundsDir }: LibraryFolders) {
  const isLibraryFile = (path: string) => liesIn(getAssetsRootDir(), path);
  return {
    isLibraryFile,
    isAllowedBackgroundPath: (path: string) => isLibraryFile(path) || liesIn(getBackgroundsDir(), path),
    /** A mark is stored as one first: other pictures of the library are none. */
    isBrandMarkPathAllowed: (path: string) => liesIn(join(getAssetsRootDir(), 'brand-mark'), path),
  };
}
