import { join } from 'node:path';
import { markAiCopy, markVoiceCopy } from '#ai/made/made-store.ts';
import { createNarrationGate } from '#audio/narration/narration-gate.ts';
import { sweepKilledCopies } from '#kit/atomic-file.ts';
import { createFetchAsset, type FetchAsset } from '#media/fetch-asset.ts';
import { decodeWoff2Off } from '#media/fonts/woff2/decode-off.ts';
import { migrateLegacyBrandMarkDir } from '#media/library/brand-marks.ts';
import { registerLibraryChannels } from '#media/library/library-channels.ts';
import { createLibraryService, type LibraryPlugs } from '#media/library/library-service.ts';
import { type AddLibraryFiles, LIBRARY_KINDS } from '#media/library/types.ts';
import { createUserAssets, type UserAssets } from '#media/library/user-assets.ts';
import { createFrameDecoder } from '#media/pictures/anim-decode.ts';
import {
  type ConvertOptions,
  type PreparedImage,
  prepareImageFile,
  runToClose,
  sweepConvertLeftovers,
} from '#media/pictures/image-convert.ts';
import { type StickerAnswer, type StickerFiles, stickerFromFile } from '#media/sticker-key/sticker-file.ts';
import type { Woff2Decoder } from '#media/user-fonts.ts';
import { createOtherProjectsScan } from '#projects/other-projects.ts';
import { eachUsageFile, pathsInUse, type UsageFile } from '#projects/usage-scan.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';

/** Functions that other concerns use for files of the user's library. */
export interface Library {
  fetchAsset: FetchAsset;
  decodeWoff2: Woff2Decoder;
  assets: UserAssets;
  addLibraryFiles: AddLibraryFiles;
  /** Converts any picture to a PNG, a JPEG or an APNG with a fixed frame rate. */
  prepareImage(sourcePath: string): Promise<PreparedImage>;
  /** Removes the green or magenta background of a sticker that an AI has painted. */
  stickerFromFile(files: StickerFiles): Promise<StickerAnswer>;
  /**
   * Returns which of the paths are named by a project, a template or the look kept for new clips. Returns null when
   * this can't be determined.
   */
  pathsInUse(paths: readonly string[]): Promise<Set<string> | null>;
  /**
   * Clean-ups that run one after another at the start, after that of the library itself. `busy` returns true when
   * something was changed meanwhile.
   */
  sweeps: ((busy: () => boolean) => Promise<unknown>)[];
}

/** The user's own pictures, videos, music and fonts. */
export function buildLibrary(core: Core): Concern {
  const { shell, env, slots, folders, inUserData, libraryWrites: writes } = core;
  const projectsDir = folders.getProjectsRootDir();
  const refFiles = ['keep.json', 'templates.json', 'ai-voices.json'].map((name) => inUserData(name));
  const eachUsage = (visit: (file: UsageFile) => unknown) =>
    eachUsageFile({ projectsDir, refFiles, recipesDir: inUserData('church', 'photo-recipes') }, visit);
  const assets = createUserAssets({
    rootDir: folders.getAssetsRootDir(),
    extraDirs: { music: folders.getUserBgmDir(), fonts: folders.getUserFontsDir() },
    userDataDir: inUserData(),
    projectsDir,
    eachUsageFile: eachUsage,
    trash: (path) => core.os.trash(path),
    warn: (line) => console.warn('[assets]', line),
  });

  const imageConvertTmpDir = () => core.appTempDir('qx-image-convert');
  const decodeFrames = createFrameDecoder(shell, join(shell.appDir, 'ui', 'blank.html'));
  const imageConvertOptions = (): ConvertOptions => ({
    ffmpegPath: core.resolveMediaBinary('ffmpeg'),
    run: runToClose,
    tmpDir: imageConvertTmpDir(),
    platform: process.platform,
    decodeFrames,
  });
  const prepareImage = (sourcePath: string) => prepareImageFile(sourcePath, imageConvertOptions());

  const workerPath = (name: string) => join(shell.appDir, 'core', name);
  const decodeWoff2: Woff2Decoder = (bytes) =>
    decodeWoff2Off(bytes, { workerPath: workerPath('woff2-worker.mjs') });
  const plugs: LibraryPlugs = {
    decodeWoff2,
    copyBgmFiles: (paths) => slots.music.copyBgmFiles(paths),
    markAiCopy: async (sourcePath, copyPath) => markAiCopy(slots.aiMade, { sourcePath, copyPath }),
    markVoiceCopy: async (sourcePath, copyPath) => markVoiceCopy(slots.aiMade, { sourcePath, copyPath }),
  };
  const sweeps: Library['sweeps'] = [];
  const { probeShownVideo } = core.mediaProbe;
  const library = createLibraryService({ assets, writes, plugs, prepareImage, probeShownVideo });
  slots.library = {
    fetchAsset: createFetchAsset({ devHost: env.QX_DEV_ASSET_HOST }),
    decodeWoff2,
    assets,
    addLibraryFiles: library.addLibraryFiles,
    prepareImage,
    stickerFromFile: (files) =>
      stickerFromFile(files, {
        ...imageConvertOptions(),
        workerPath: workerPath('sticker-worker.mjs'),
      }),
    pathsInUse: (paths) => pathsInUse(paths, eachUsage),
    sweeps,
  };

  /** Stops when there is any other activity, and tries again at the next start. */
  async function sweep(): Promise<void> {
    const busy = writes.watchActivity();
    assets.sweepVideoTmp();
    await Promise.all(LIBRARY_KINDS.map((kind) => sweepKilledCopies(assets.dirOf(kind))));
    await sweepConvertLeftovers(imageConvertTmpDir());
    // Folders without a project are removed first, because they would keep the clean-up from deleting anything.
    const orphans = await slots.projectStore.dropTimelineOrphans();
    if (orphans.length > 0) {
      console.log(`[projects] 지운 작업의 타임라인만 남은 폴더를 치웠습니다: ${orphans.join(', ')}`);
    }
    const { removed, reason } = await assets.sweepHidden(busy);
    if (reason) console.warn('[assets] 숨긴 파일 치우기를 쉽니다(아무것도 안 지움):', reason);
    if (removed.length > 0) {
      console.log('[assets] 아무도 안 쓰는 숨긴 파일을 치웠습니다:', removed.join(', '));
    }
    for (const each of sweeps) await each(busy);
  }

  return {
    register(frame) {
      migrateLegacyBrandMarkDir(inUserData('brand-mark'), assets.dirOf('brand-mark'));
      registerLibraryChannels(frame, {
        assets,
        library,
        writes,
        plugs,
        openDialog: core.os.openDialog,
        imageConvertOptions,
        scanOtherProjects: createOtherProjectsScan(projectsDir),
        isAllowedLayerPath: core.libraryPaths.isAllowedLayerPath,
        isNarrationPathAllowed: createNarrationGate(folders).isNarrationPathAllowed,
      });
    },
    start: () =>
      void sweep().catch((error) => console.warn('[assets] 숨긴 파일 치우기를 건너뜁니다:', error.message)),
    end: () => void assets.sweepVideoTmp({ pid: process.pid }),
  };
}
