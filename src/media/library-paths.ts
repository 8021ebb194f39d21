/**
 * Which files a clip may name. The page is never trusted for paths: links are followed, and whatever can't be found
 * lies outside.
 */
import { realpathSync } from 'node:fs';
import { join } from 'node:path';
import { isPathInside } from '#kit/path-inside.ts';
import type { BackgroundRow } from './emoji/requests.ts';

export interface LibraryFolders {
  /** The user's own pictures and videos. */
  getAssetsRootDir(): string;
  /** Backgrounds that the application brings along. */
  getBackgroundsDir(): string;
  getStickersDir(): string;
  /** Emoji that were fetched, in one folder for each style and size. */
  getEmojiDir(): string;
}

/** Pictures that only one edition has. */
export interface EditionPictures {
  /** They come before the built-in ones. */
  extraBackgrounds(): Promise<readonly BackgroundRow[]>;
  /** As a background. */
  isAllowedPath(path: string): boolean;
  /** As a mark or a layer. */
  isAllowedMarkPath(path: string): boolean;
  /** The folders that the page may read. */
  mediaRoots(): string[];
  /** Where a decor picture of the photo videos lies; null for any other name. */
  decorPath(file: string): string | null;
}

/** The small ones are the picker's. */
const LAYER_EMOJI_FOLDERS = ['2d-512', '3d-512', 'anim-512'];

function liesIn(folder: string, path: string): boolean {
  try {
    return isPathInside(realpathSync(folder), realpathSync(path));
  } catch {
    return false;
  }
}

export function createLibraryPaths(
  folders: LibraryFolders,
  edition: () => EditionPictures | null = () => null,
) {
  const { getAssetsRootDir, getBackgroundsDir, getStickersDir, getEmojiDir } = folders;
  const isLibraryFile = (path: string) => liesIn(getAssetsRootDir(), path);
  const isEditionMark = (path: string) => edition()?.isAllowedMarkPath(path) ?? false;
  return {
    isLibraryFile,
    isAllowedBackgroundPath: (path: string) =>
      isLibraryFile(path) || liesIn(getBackgroundsDir(), path) || (edition()?.isAllowedPath(path) ?? false),
    isAllowedLayerPath: (path: string) =>
      isLibraryFile(path) ||
      LAYER_EMOJI_FOLDERS.some((name) => liesIn(join(getEmojiDir(), name), path)) ||
      liesIn(getStickersDir(), path) ||
      isEditionMark(path),
    /** A mark is stored as one first: other pictures of the library are none. */
    isBrandMarkPathAllowed: (path: string) =>
      liesIn(join(getAssetsRootDir(), 'brand-mark'), path) || isEditionMark(path),
  };
}
