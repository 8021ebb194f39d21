/**
 * Adds files to the library and removes them. Long work runs first, and only the step that takes a name waits in the
 * queue.
 */
import { basename, join } from 'node:path';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { replaceFile } from '#kit/atomic-file.ts';
import { fileSize } from '#kit/file-facts.ts';
import { rm } from '#kit/patient-files.ts';
import { failed } from '#shared/answer.ts';
import { roundTo } from '#shared/numbers.ts';
import { type MediaProbe, readVideoAssetMeta } from '../ffmpeg/media-probe.ts';
import type { LibraryWrites } from '../library-writes.ts';
import { parseBgmFileName } from '../music/music-library.ts';
import type { BgmCopyResult } from '../music/types.ts';
import type { PreparedImage } from '../pictures/image-convert.ts';
import { addUserFont, listUserFonts, removeUserFont, type Woff2Decoder } from '../user-fonts.ts';
import { assetKindOf, ENTRIES } from './file-kinds.ts';
import {
  type AddAnswer,
  type AddLibraryFiles,
  type AssetItem,
  type AssetKind,
  type AssetRemoveAnswer,
  type EntryKind,
  type ImageKind,
  isImageKind,
  LIBRARY_KINDS,
  type LibraryAddResult,
  type LibraryKind,
} from './types.ts';
import type { UserAssets } from './user-assets.ts';
import type { OnVideoProgress, PlacedVideo } from './video-import.ts';

/** Functions of other concerns that the library needs. */
export interface LibraryPlugs {
  decodeWoff2: Woff2Decoder;
  /** Enters the assets queue by itself. */
  copyBgmFiles(paths: readonly string[]): Promise<BgmCopyResult>;
  /** When a file was made by an AI, marks its copy as well. */
  markAiCopy(sourcePath: string, copyPath: string): Promise<unknown>;
  /** Marks a file of the user's music as a synthetic voice. */
  markVoiceCopy(sourcePath: string, copyPath: string): Promise<unknown>;
}

interface LibraryServices {
  assets: UserAssets;
  writes: Pick<LibraryWrites, 'inAssetsQueue' | 'watchWrites'>;
  plugs: LibraryPlugs;
  prepareImage(sourcePath: string): Promise<PreparedImage>;
  probeShownVideo: MediaProbe['probeShownVideo'];
}

export type LibraryService = ReturnType<typeof createLibraryService>;

const PROBE_TIMEOUT_MS = 60_000;

export function createLibraryService({
  assets,
  writes,
  plugs,
  prepareImage,
  probeShownVideo,
}: LibraryServices) {
  const { inAssetsQueue } = writes;

  async function addImageAsset(kind: ImageKind, sourcePath: string): Promise<AddAnswer> {
    const prepared = await prepareImage(sourcePath);
    if (!prepared.ok) return prepared;
    const { path, temp, firstFrame, trimmed } = prepared;
    const added = await inAssetsQueue(() => assets.add(kind, path)).catch(() => failed('unwritable'));
    if (temp) await rm(path).catch(() => {});
    return added.ok ? { ...added, ...(firstFrame && { firstFrame }), ...(trimmed && { trimmed }) } : added;
  }

  /** Stores the video's length and size beside it, so that listing the library starts no program. */
  async function finishVideoAsset({ file, path, created }: PlacedVideo): Promise<AddAnswer> {
    const giveUp = async (reason: string) => {
      // Only a new file is removed. An identical video that was there before may be in use.
      if (created) await rm(path).catch(() => {});
      return failed(reason);
    };
    const video = await probeShownVideo(path, { timeoutMs: PROBE_TIMEOUT_MS }).catch(() => null);
    if (!video) return giveUp('unreadable');
    const facts = { ...video, durationSeconds: roundTo(video.durationSeconds, 3) };
    return replaceFile(`${path}.json`, JSON.stringify(facts)).then(
      () => ({ ok: true, file, path, ...facts }),
      () => giveUp('unwritable'),
    );
  }

  async function addVideoAsset(sourcePath: string, onProgress?: OnVideoProgress): Promise<AddAnswer> {
    const prepared = await assets.prepareVideoFile(sourcePath, onProgress);
    if (!prepared.ok) return prepared;
    return inAssetsQueue(async () => {
      const placed = await assets.placeVideoFile(prepared);
      return placed.ok ? finishVideoAsset(placed) : placed;
    });
  }

  const ADDS: Record<EntryKind, (path: string, onProgress: OnVideoProgress) => Promise<AddAnswer>> = {
    layers: (path) => addImageAsset('layers', path),
    videos: addVideoAsset,
    async music(path) {
      const copies = await plugs.copyBgmFiles([path]);
      const [copy] = copies.added;
      return copy
        ? { ok: true, file: copy.file, path: copy.path }
        : failed(copies.failed[0]?.reason ?? 'unwritable');
    },
    async fonts(sourcePath) {
      const dir = assets.dirOf('fonts');
      const font = await inAssetsQueue(() => addUserFont({ dir, sourcePath }, plugs.decodeWoff2));
      if (!font.ok) return failed(font.reason);
      return { ok: true, file: font.file, path: join(dir, font.file), family: font.family };
    },
  };

  const addLibraryFiles: AddLibraryFiles = async (paths, onProgress) => {
    const result: LibraryAddResult = { added: [], failed: [] };
    for (const path of paths) {
      const name = basename(path);
      const kind = assetKindOf(name);
      if (!kind || (await fileSize(path)) > ENTRIES[kind].maxBytes) {
        result.failed.push({ name, reason: kind ? 'too-large' : 'unsupported' });
        continue;
      }
      const answer = await ADDS[kind](path, (progress) => onProgress?.({ name, ...progress })).catch(() =>
        failed('unwritable'),
      );
      if (answer.ok) {
        const { ok: _, ...added } = answer;
        result.added.push({ kind, name, ...added });
      } else result.failed.push({ name, reason: answer.reason });
    }
    return result;
  };

  /** Copies a file to another kind. Pictures can only become other kinds of pictures, and videos stay videos. */
  async function copyAsset(kind: AssetKind, file: unknown, to: AssetKind): Promise<AddAnswer> {
    if (isImageKind(kind) !== isImageKind(to)) return failed('unsupported');
    const source = assets.resolve(kind, file);
    if (!source) return failed('unreadable');
    const copy = isImageKind(to)
      ? await inAssetsQueue(() => assets.add(to, source)).catch(() => failed('unwritable'))
      : await addVideoAsset(source);
    if (copy.ok) await plugs.markAiCopy(source, copy.path).catch(() => {});
    return copy;
  }

  /** Returns the files of a kind with what the page needs to show them. */
  async function listAssets(kind: LibraryKind): Promise<AssetItem[]> {
    const items = await assets.list(kind);
    if (kind === 'music') {
      return items.map((item) => ({ ...item, label: parseBgmFileName(item.file).label }));
    }
    if (kind === 'fonts') {
      const fonts = items.length > 0 ? listUserFonts({ dir: assets.dirOf('fonts') }) : [];
      return items.map((item) => {
        const font = fonts.find(({ file }) => file === item.file);
        return { ...item, family: font?.family ?? null, hangul: font?.hangul ?? null };
      });
    }
    for (const item of items) {
      if (kind === 'videos') Object.assign(item, await readVideoAssetMeta(item.path));
      item.url = createMediaProtocolUrl(item.path);
    }
    return items;
  }

  const libraryListAll = async () => (await Promise.all(LIBRARY_KINDS.map(listAssets))).flat();

  /** A font is always removed, because projects name fonts by family and its uses can't be found by path. */
  function removeLibraryAsset(
    kind: LibraryKind,
    file: unknown,
    inUseBy?: string,
  ): Promise<AssetRemoveAnswer> {
    return inAssetsQueue<AssetRemoveAnswer>(async () => {
      if (kind !== 'fonts') return assets.remove(kind, file, { inUseBy, busy: writes.watchWrites() });
      const { ok } = await removeUserFont({ dir: assets.dirOf('fonts'), file, trash: assets.trash });
      return ok ? { ok, removed: true } : failed('not-found');
    });
  }

  return {
    addImageAsset,
    addVideoAsset,
    addLibraryFiles,
    copyAsset,
    listAssets,
    libraryListAll,
    removeLibraryAsset,
  };
}
