// Handles the files of the thumbnail screen: photos and their cutouts, saved looks and preachers, and finished files.

import { totalmem } from 'node:os';
import { join } from 'node:path';
import { hasModelRuntime } from '#kit/models/model-runtime.ts';
import { sweepFolder } from '#kit/prune-folder.ts';
import type { ChurchDeps } from '../hub/church-deps.ts';
import { createCardFolders } from './cards/card-folders.ts';
import { CUTOUT_MODEL } from './cutout/cutout-models.ts';
import { type CutoutServices, createCutouts } from './cutout/cutouts.ts';
import { createLookStore } from './look-store.ts';
import { LEFTOVER_RE } from './own-files.ts';
import { createPhotos } from './photos.ts';
import { createThumbExport } from './thumb-export.ts';

const THUMB_DIR = 'church-thumb';
const FRAME_TIMEOUT_MS = 60_000;

export type ThumbFileServices = Pick<
  ChurchDeps,
  | 'userDataDir'
  | 'ffmpegPath'
  | 'runFfmpeg'
  | 'workerPath'
  | 'resolveManifest'
  | 'exportDir'
  | 'reveal'
  | 'isAllowedImagePath'
  | 'isAllowedMarkPath'
  | 'sourceAllowed'
>;

export function createThumbFiles(deps: ThumbFileServices, cutoutOptions: Partial<CutoutServices> = {}) {
  const root = join(deps.userDataDir, THUMB_DIR);
  const photosDir = join(root, 'photos');
  const quit = new AbortController();
  const looks = createLookStore(join(root, 'store.json'));
  const { cardRefsText } = createCardFolders(deps.userDataDir);
  const { save, reveal, sweep } = createThumbExport(deps);
  const cutouts = createCutouts({
    photosDir,
    modelDir: join(deps.userDataDir, 'models', 'cutout'),
    manifest: () => deps.resolveManifest(CUTOUT_MODEL),
    ffmpegPath: deps.ffmpegPath,
    workerPath: deps.workerPath('thumb-cutout-worker'),
    totalMemoryBytes: totalmem(),
    hasModelRuntime: hasModelRuntime(),
    ...cutoutOptions,
  });
  const photos = createPhotos({
    dir: photosDir,
    runFfmpeg: (args) =>
      deps.runFfmpeg(args, { timeoutMs: FRAME_TIMEOUT_MS, killSignal: 'SIGKILL', signal: quit.signal }),
    mayRead: (path) => deps.isAllowedImagePath(path) || deps.isAllowedMarkPath(path),
    sourceAllowed: (projectId, videoPath) => deps.sourceAllowed(projectId, videoPath).catch(() => false),
    isBeingCut: (id) => cutouts.photoId() === id,
    async usedText() {
      const texts = await Promise.all([looks.usedText(), cardRefsText()]);
      return texts.includes(null) ? null : texts.join('\n');
    },
  });

  return {
    ...photos,
    save,
    reveal,
    store: looks.store,
    cutout: cutouts.cutout,
    model: cutouts.model,
    isCutting: () => cutouts.photoId() !== null,

    cancel() {
      quit.abort();
      cutouts.cancel();
    },

    async sweepLeftovers(startedAt: number): Promise<void> {
      for (const dir of [photosDir, root]) await sweepFolder(dir, LEFTOVER_RE, startedAt);
      await sweep(startedAt).catch(() => {});
    },
  };
}
