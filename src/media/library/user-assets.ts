/** Stores the files of the user's library. The store has no lock, so every change must run in the assets queue. */
import { createHash } from 'node:crypto';
import { statSync } from 'node:fs';
import { mkdir, readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate as breathe } from 'node:timers/promises';
import { replaceFile } from '#kit/atomic-file.ts';
import { RecentMap } from '#kit/recent-map.ts';
import { failed } from '#shared/answer.ts';
import { readAnimatedMeta } from '../pictures/apng-facts.ts';
import { isJpeg, isPng, readImageHeadDimensions } from '../pictures/picture-heads.ts';
import { createAssetRemoval, type UsagePlaces } from './asset-removal.ts';
import { contentName, extensionOf, isListedName, MAX_ASSET_BYTES } from './file-kinds.ts';
import { createFileNames } from './file-names.ts';
import { createHiddenList } from './hidden-list.ts';
import { markAddedNow, slotOf } from './on-disk.ts';
import {
  type AddAnswer,
  type AssetFacts,
  type AssetItem,
  type ImageKind,
  isImageKind,
  type LibraryKind,
} from './types.ts';
import { createVideoImport } from './video-import.ts';

interface UserAssetsOptions extends UsagePlaces {
  rootDir: string;
  extraDirs: { music: string; fonts: string };
  /** Moves a file to the computer's trash. Throws when that fails. */
  trash(path: string): Promise<void>;
  /** Receives the reason why an unused file was not deleted. */
  warn?(line: string): void;
}

export type UserAssets = ReturnType<typeof createUserAssets>;

const IMAGE_SIZE_CACHE_MAX = 20_000;
/** After this many files, a listing pauses to let other work run. */
const FILES_AT_ONCE = 50;

function pictureFacts(path: string): AssetFacts {
  const animated = extensionOf(path) === '.png' ? readAnimatedMeta(path) : null;
  return { ...readImageHeadDimensions(path), ...(animated && { animated }) };
}

function statOf(path: string): { size: number; mtimeMs: number } {
  try {
    return statSync(path);
  } catch {
    return { size: 0, mtimeMs: 0 };
  }
}

export function createUserAssets({
  rootDir,
  extraDirs,
  trash,
  warn = () => {},
  ...places
}: UserAssetsOptions) {
  const dirOf = (kind: LibraryKind) =>
    kind === 'music' || kind === 'fonts' ? extraDirs[kind] : join(rootDir, kind);
  const hidden = createHiddenList(rootDir);
  const fileNames = createFileNames(rootDir);
  /** Keyed by path, time and size, so that an unchanged picture is read only once. */
  const knownPictures = new RecentMap<string, AssetFacts>(IMAGE_SIZE_CACHE_MAX);

  /** Expects a PNG or JPEG. Throws when the file can't be written. */
  async function add(kind: ImageKind, sourcePath: string): Promise<AddAnswer> {
    const stats = await stat(sourcePath).catch(() => null);
    if (stats && stats.size > MAX_ASSET_BYTES) return failed('too-large');
    const bytes = stats?.isFile() ? await readFile(sourcePath).catch(() => null) : null;
    if (!bytes) return failed('unreadable');
    const extension = isPng(bytes) ? '.png' : isJpeg(bytes) ? '.jpg' : null;
    if (!extension) return failed('unsupported');

    const file = contentName(createHash('sha1').update(bytes).digest('hex'), extension);
    const path = join(dirOf(kind), file);
    await mkdir(dirOf(kind), { recursive: true });
    const present = await readFile(path).catch(() => null);
    await (present?.equals(bytes) ? markAddedNow(path) : replaceFile(path, bytes));
    hidden.setHidden(kind, file, false);
    return { ok: true, file, path, ...pictureFacts(path) };
  }

  /** Sorted by name, including hidden files. */
  async function list(kind: LibraryKind): Promise<AssetItem[]> {
    const entries = await readdir(dirOf(kind), { withFileTypes: true }).catch(() => []);
    const files = entries.filter((each) => each.isFile() && isListedName(kind, each.name));
    const hiddenOnes = hidden.filesOf(kind);
    const names = fileNames.read();
    const items: AssetItem[] = [];
    for (const file of files.map(({ name }) => name).sort()) {
      const path = join(dirOf(kind), file);
      const { size, mtimeMs } = statOf(path);
      const item: AssetItem = { kind, file, path, sizeBytes: size, modifiedMs: Math.round(mtimeMs) };
      if (isImageKind(kind)) {
        const key = `${path}\0${mtimeMs}\0${size}`;
        if (!knownPictures.has(key)) knownPictures.set(key, pictureFacts(path));
        Object.assign(item, knownPictures.get(key));
      }
      if (names.has(file)) item.label = names.get(file);
      if (hiddenOnes.has(file)) item.hidden = true;
      if (items.push(item) % FILES_AT_ONCE === 0) await breathe();
    }
    return items;
  }

  /** Returns the path of a file that exists in its folder under exactly this name, or null. */
  function resolve(kind: LibraryKind, file: unknown): string | null {
    const path = isListedName(kind, file) ? join(dirOf(kind), file) : null;
    return path && slotOf(path) === 'file' ? path : null;
  }

  /** Shows a hidden file again. Returns true when the file is visible afterwards. */
  const show = (kind: LibraryKind, file: string): boolean =>
    resolve(kind, file) !== null && hidden.setHidden(kind, file, false);

  return {
    add,
    list,
    resolve,
    show,
    dirOf,
    hiddenFiles: hidden.filesOf,
    nameFiles: fileNames.nameFiles,
    ...createVideoImport(dirOf('videos'), hidden),
    ...createAssetRemoval({ ...places, dirOf, hidden, warn, trash }),
    trash,
  };
}
