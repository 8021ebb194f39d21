import { basename, isAbsolute } from 'node:path';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { pushToAsker } from '#bridge/push.ts';
import type { RequestFrame } from '#bridge/request-frame.ts';
import { rm } from '#kit/patient-files.ts';
import type { Os } from '#platform/types.ts';
import type { ScanOtherProjects } from '#projects/other-projects.ts';
import { failed } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';
import { textOf } from '#shared/record.ts';
import type { LibraryWrites } from '../library-writes.ts';
import { cropStrip } from '../pictures/crop-strip.ts';
import type { ConvertOptions } from '../pictures/image-convert.ts';
import { sourceFileStats } from '../source-path.ts';
import { findBrandMark } from './brand-marks.ts';
import { copyIntoMusic } from './copy-into-music.ts';
import { addDroppedFiles } from './dropped-files.ts';
import { assetKindOf, ENTRIES } from './file-kinds.ts';
import type { LibraryPlugs, LibraryService } from './library-service.ts';
import { needlesOf } from './path-finder.ts';
import type { StoredAnswer } from './requests.ts';
import {
  type AddAnswer,
  ASSET_KINDS,
  type EntryKind,
  LIBRARY_KINDS,
  type OtherProjectMaterials,
} from './types.ts';
import type { UserAssets } from './user-assets.ts';

interface LibraryChannelServices {
  assets: UserAssets;
  library: LibraryService;
  writes: Pick<LibraryWrites, 'inAssetsQueue' | 'noteAssetActivity'>;
  plugs: Pick<LibraryPlugs, 'markAiCopy' | 'markVoiceCopy'>;
  openDialog: Os['openDialog'];
  imageConvertOptions(): ConvertOptions;
  scanOtherProjects: ScanOtherProjects;
  isAllowedLayerPath(path: string): boolean;
  isNarrationPathAllowed(path: string): boolean;
}

const DIALOGS = {
  picture: { title: '그림 파일 고르기', name: '이미지', kinds: ['layers'] },
  video: { title: '영상 파일 고르기', name: '영상', kinds: ['videos'] },
  any: {
    title: '넣을 파일 고르기',
    name: '그림·영상·음악·글꼴',
    kinds: ['layers', 'videos', 'music', 'fonts'],
  },
} satisfies Record<string, { title: string; name: string; kinds: EntryKind[] }>;

/** Characters. With the ending " 목소리" the name still fits the limit for music files. */
const VOICE_NAME_LETTERS = 34;

const assetKind = (value: unknown) => ASSET_KINDS.find((kind) => kind === value);
const libraryKind = (value: unknown) => LIBRARY_KINDS.find((kind) => kind === value);
const isAbsolutePath = (value: unknown): value is string => typeof value === 'string' && isAbsolute(value);

const stored = (answer: AddAnswer): StoredAnswer =>
  answer.ok
    ? { canceled: false, ...answer, url: createMediaProtocolUrl(answer.path) }
    : { canceled: false, ...answer };

export function registerLibraryChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  services: LibraryChannelServices,
): void {
  const { assets, library, plugs, isNarrationPathAllowed } = services;
  const { inAssetsQueue, noteAssetActivity } = services.writes;

  /** Returns an empty list when the user chose nothing. */
  async function askForFiles(dialog: keyof typeof DIALOGS): Promise<string[]> {
    const { title, name, kinds } = DIALOGS[dialog];
    const extensions = kinds.flatMap((kind) => ENTRIES[kind].extensions.map((each) => each.slice(1)));
    const { canceled, filePaths } = await services.openDialog({
      title,
      filters: [{ name, extensions }],
      several: dialog === 'any',
    });
    return canceled ? [] : filePaths;
  }

  /** Keeps the names of files that the user chose. Those of downloads say nothing. */
  const nameFiles = (files: Parameters<UserAssets['nameFiles']>[0]) =>
    inAssetsQueue(() => assets.nameFiles(files)).catch(() => {});

  handle('qx:shorts:assets:list', (_event, payload) => {
    const kind = assetKind(payload?.kind);
    return kind ? library.listAssets(kind) : [];
  });

  handle('qx:shorts:assets:list-all', library.libraryListAll);

  handle('qx:shorts:assets:add', async (_event, payload) => {
    noteAssetActivity();
    const kind = assetKind(payload?.kind);
    if (!kind) return { canceled: true, reason: 'unsupported' };
    const [path] = await askForFiles(kind === 'videos' ? 'video' : 'picture');
    if (!path) return { canceled: true };
    const added = await (kind === 'videos' ? library.addVideoAsset(path) : library.addImageAsset(kind, path));
    if (added.ok) await nameFiles([{ file: added.file, name: basename(path) }]);
    return stored(added);
  });

  handle('qx:shorts:assets:add-any', async () => {
    noteAssetActivity();
    const paths = await askForFiles('any');
    if (paths.length === 0) return { canceled: true };
    const result = await library.addLibraryFiles(paths);
    await nameFiles(result.added);
    return { canceled: false, ...result };
  });

  handle('qx:shorts:assets:add-paths', async (event, payload) => {
    noteAssetActivity();
    const paths = Array.isArray(payload?.paths) ? payload.paths.filter(isAbsolutePath) : [];
    if (paths.length === 0) return { canceled: true };
    const result = await addDroppedFiles(paths, (passed) =>
      library.addLibraryFiles(passed, (progress) =>
        pushToAsker(event, 'qx:shorts:assets:progress', progress),
      ),
    );
    await nameFiles(result.added);
    return { canceled: false, ...result };
  });

  handle('qx:shorts:assets:copy', async (_event, payload) => {
    noteAssetActivity();
    const [kind, to] = [assetKind(payload?.kind), assetKind(payload?.to)];
    return stored(kind && to ? await library.copyAsset(kind, payload?.file, to) : failed('unsupported'));
  });

  handle('qx:shorts:assets:remove', (_event, payload) => {
    const kind = libraryKind(payload?.kind);
    return kind
      ? library.removeLibraryAsset(kind, payload?.file, textOf(payload?.inUseBy))
      : failed('not-found');
  });

  handle('qx:shorts:assets:show-used', async (_event, payload) => {
    const kind = libraryKind(payload?.kind);
    if (!kind || kind === 'fonts') return { ok: false };
    noteAssetActivity();
    return { ok: await inAssetsQueue(() => assets.show(kind, textOf(payload?.file))) };
  });

  handle('qx:shorts:assets:from-projects', async (_event, payload) => {
    const rows = (await library.libraryListAll()).filter(({ kind }) => kind !== 'fonts');
    const byNeedle = new Map(rows.map((row) => [needlesOf(row).at(-1)!, row]));
    const { used, voices } = await services.scanOtherProjects({
      excludeId: isValidId(payload?.exclude) ? payload.exclude : null,
      needles: [...byNeedle.keys()],
      voiceOk: (path) => assetKindOf(path) === 'music' && isNarrationPathAllowed(path),
    });
    const materials: OtherProjectMaterials = {
      items: [...used].map(([needle, from]) => ({ ...byNeedle.get(needle)!, from })),
      voices: [],
    };
    for (const [path, from] of voices) {
      const stats = await sourceFileStats(path);
      if (!stats) continue;
      const modifiedMs = Math.round(stats.mtimeMs);
      materials.voices.push({ path, file: basename(path), sizeBytes: stats.size, modifiedMs, from });
    }
    return materials;
  });

  handle('qx:shorts:assets:take-voice', async (_event, payload) => {
    const sourcePath = payload?.path;
    if (!isAbsolutePath(sourcePath) || !isNarrationPathAllowed(sourcePath)) return failed('invalid-path');
    noteAssetActivity();
    const letters = [...textOf(payload?.name).replace(/\s+/g, ' ').trim()];
    const baseName = `${letters.slice(0, VOICE_NAME_LETTERS).join('').trim()} 목소리`;
    const copy = await inAssetsQueue(async () => {
      const answer = await copyIntoMusic({ sourcePath, targetDir: assets.dirOf('music'), baseName });
      if (answer.ok) assets.show('music', answer.file);
      return answer;
    });
    if (copy.ok) await plugs.markVoiceCopy(sourcePath, copy.path).catch(() => {});
    return copy;
  });

  handle('qx:shorts:assets:crop-strip', async (_event, payload) => {
    const source = payload?.path;
    if (!isAbsolutePath(source) || !services.isAllowedLayerPath(source)) return failed('invalid');
    noteAssetActivity();
    const [, width = 9, height = 16] = /^(\d{1,2}):(\d{1,2})$/.exec(textOf(payload?.aspect)) ?? [];
    const board = { width: Number(width), height: Number(height) };
    const cut = await cropStrip(source, board, services.imageConvertOptions());
    if (!cut.ok) return cut;
    const added = await library.addImageAsset('layers', cut.path);
    await rm(cut.path).catch(() => {});
    if (!added.ok) return added;
    await plugs.markAiCopy(source, added.path).catch(() => {});
    return { ...cut, path: added.path, url: createMediaProtocolUrl(added.path) };
  });

  handle('qx:shorts:brand-mark:get', async () => {
    const path = await findBrandMark(assets.dirOf('brand-mark'), assets.hiddenFiles('brand-mark'));
    return path ? { path, url: createMediaProtocolUrl(path) } : null;
  });
}
