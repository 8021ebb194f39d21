/** Tells by file name which files the library accepts, and how large they may be. */
import { basename, extname } from 'node:path';
import type { ConvertedFormat } from '../pictures/picture-heads.ts';
import { ADD_EXTENSIONS, FONT_EXTENSIONS, MAX_ADD_FONT_BYTES } from '../user-fonts.ts';
import type { EntryKind, LibraryKind } from './types.ts';

const MIB = 1024 * 1024;
export const MAX_ASSET_BYTES = 20 * MIB;

/** Pictures that are stored unchanged. */
export const ASSET_EXTENSIONS: readonly string[] = ['.png', '.jpg', '.jpeg'];
/** Pictures that are converted when they are added. */
export const FORMAT_OF_EXTENSION: ReadonlyMap<string, ConvertedFormat> = new Map([
  ['.webp', 'webp'],
  ['.gif', 'gif'],
  ['.heic', 'heic'],
  ['.heif', 'heic'],
]);
const VIDEO_EXTENSIONS: readonly string[] = ['.mp4', '.mov', '.m4v', '.webm'];
export const MUSIC_EXTENSIONS: readonly string[] = ['.mp3', '.wav', '.m4a', '.aac', '.ogg', '.flac'];

/** Files that can be picked or dropped, in the order in which dialogs offer them. */
export const ENTRIES: Readonly<Record<EntryKind, { extensions: readonly string[]; maxBytes: number }>> = {
  layers: { extensions: [...ASSET_EXTENSIONS, ...FORMAT_OF_EXTENSION.keys()], maxBytes: MAX_ASSET_BYTES },
  videos: { extensions: VIDEO_EXTENSIONS, maxBytes: 2048 * MIB },
  music: { extensions: MUSIC_EXTENSIONS, maxBytes: 200 * MIB },
  fonts: { extensions: ADD_EXTENSIONS, maxBytes: MAX_ADD_FONT_BYTES },
};

const STORED: Partial<Record<LibraryKind, readonly string[]>> = {
  videos: VIDEO_EXTENSIONS,
  music: MUSIC_EXTENSIONS,
  fonts: FONT_EXTENSIONS,
};

export const extensionOf = (path: string) => extname(path).toLowerCase();

export function assetKindOf(path: string): EntryKind | null {
  const kinds = Object.keys(ENTRIES) as EntryKind[];
  return kinds.find((kind) => ENTRIES[kind].extensions.includes(extensionOf(path))) ?? null;
}

/**
 * Only files with such names are listed, shown, copied or removed. Paths, hidden files and companion files are refused.
 */
export function isListedName(kind: LibraryKind, name: unknown): name is string {
  if (typeof name !== 'string' || name !== basename(name) || name.startsWith('.')) return false;
  return (STORED[kind] ?? ASSET_EXTENSIONS).includes(extensionOf(name));
}

/** Pictures and videos are named after their content, so that the same file is stored only once. */
export const contentName = (sha1: string, extension: string) => sha1.slice(0, 12) + extension;
