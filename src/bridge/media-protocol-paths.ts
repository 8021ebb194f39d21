import { realpathSync, statSync } from 'node:fs';
import { extname, join, resolve } from 'node:path';
import { isPathInside } from '#kit/path-inside.ts';

/** The types of files that the page may read. */
const MEDIA_CONTENT_TYPES: Record<string, string> = {
  '.mp4': 'video/mp4',
  '.m4v': 'video/mp4',
  '.mov': 'video/quicktime',
  '.webm': 'video/webm',
  // Screen recorders write this format, and the page can play it.
  '.mkv': 'video/x-matroska',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
};

const USER_DATA_FOLDERS = [
  'shorts-source-media',
  'assets',
  'tts',
  'projects',
  'emoji',
  'voice-only',
  'export-library-thumbs',
  'thumb-results',
];

/** Undefined for a type of file that the page may not read. */
export function getMediaContentType(filePath: string): string | undefined {
  return MEDIA_CONTENT_TYPES[extname(filePath).toLowerCase()];
}

interface MediaFolders {
  userData: string;
  /** The folder for renders, previews and stills until they are moved. */
  renderTemp: string;
  /** Folders with built-in pictures and with files of the edition; null for a folder that doesn't exist. */
  others: readonly (string | null)[];
}

export function getMediaProtocolRoots({ userData, renderTemp, others }: MediaFolders): string[] {
  return [
    renderTemp,
    ...USER_DATA_FOLDERS.map((name) => join(userData, name)),
    ...others.filter((folder) => folder !== null),
  ];
}

function realPathOf(path: string): string | null {
  try {
    return realpathSync.native(path);
  } catch {
    return null;
  }
}

/**
 * Limits which files the page can read by path. Returns the file's real path, or null when it lies outside the allowed
 * folders. Links are resolved, also in the paths of those folders: on macOS the temporary folder is itself a link.
 */
export function createMediaProtocolPathResolver(getRoots: () => readonly string[]) {
  return (filePath: string): string | null => {
    const requested = resolve(filePath);
    const roots = getRoots();
    if (!roots.some((root) => isPathInside(root, requested))) return null;
    const real = realPathOf(requested);
    if (real === null || getMediaContentType(real) === undefined) return null;
    const inside = roots.some((root) => {
      const realRoot = realPathOf(root);
      return realRoot !== null && isPathInside(realRoot, real);
    });
    return inside && statSync(real, { throwIfNoEntry: false })?.isFile() ? real : null;
  };
}

interface OpenRead {
  destroy(): unknown;
}

/**
 * Limits the number of files that are read at once. A new read ends the oldest one, because the browser sometimes
 * doesn't close its reads.
 */
export function createMediaReadRegistry(limit = 4) {
  const open = new Set<OpenRead>();
  return {
    add(read: OpenRead): void {
      open.add(read);
      for (const oldest of open) {
        if (open.size <= limit) break;
        open.delete(oldest);
        oldest.destroy();
      }
    },
    remove(read: OpenRead): void {
      open.delete(read);
    },
  };
}
