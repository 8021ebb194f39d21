/**
 * Decides which files a clip may name. The page isn't trusted with paths: links are followed, and paths that don't
 * exist are refused.
 */
import { realpathSync } from 'node:fs';
import { join } from 'node:path';
import { isPathInside } from '#kit/path-inside.ts';
import type { BackgroundRow } from './emoji/requests.ts';

export interface LibraryFolders {
  /** Folder of the user's own pictures and videos. */
  getAssetsRootDir(): string;
  /** Folder of the backgrounds that come with the application. */
  getBackgroundsDir(): string;
  getStickersDir(): string;
  /** Folder of downloaded emoji, with one folder for each style and size. */
  getEmojiDir(): string;
}

/** Pictures that belong to one edition only. */
export interface EditionPictures {
  /** These backgrounds are listed before the built-in ones. */
  extraBackgrounds(): Promise<readonly BackgroundRow[]>;
  /** Whether the file may be used as a background. */
  isAllowedPath(path: string): boolean;
  /** Whether the file may be used as a brand mark or a layer. */
  isAllowedMarkPath(path: string): boolean;
  /** Returns the folders that the page may read. */
  mediaRoots(): string[];
  /** Returns the path of a decorative picture for photo videos, or null for an unknown name. */
  decorPath(file: string): string | null;
}

/** Only these sizes may be layers. Smaller ones are for the picker. */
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
    /** A brand mark must be stored in its own folder. Other pictures of the library aren't accepted. */
    isBrandMarkPathAllowed: (path: string) =>
      liesIn(join(getAssetsRootDir(), 'brand-mark'), path) || isEditionMark(path),
  };
}
