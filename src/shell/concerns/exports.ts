import { join } from 'node:path';
import { registerBatchChannels } from '#exports/batch/batch-channels.ts';
import { createBatchStop } from '#exports/batch/batch-render.ts';
import { createExportFolderStore } from '#exports/batch/export-folder-store.ts';
import { registerFolderChannels } from '#exports/batch/folder-channels.ts';
import { registerUnmadeChannels } from '#exports/batch/unmade-clips.ts';
import { registerExportChannels } from '#exports/export-channels.ts';
import { createFinishFilm } from '#exports/finish-film.ts';
import { createExportLibraryStore } from '#exports/library/export-library-store.ts';
import { registerExportLibraryChannels } from '#exports/library/library-channels.ts';
import { createRecordExport } from '#exports/library/record-export.ts';
import { createLibraryThumbs } from '#exports/library/thumbs.ts';
import { createMadeFiles } from '#exports/made-files.ts';
import { createRenderNotice } from '#exports/notices.ts';
import { createQuickSave } from '#exports/quick-save.ts';
import { createSaveDialog } from '#exports/save-dialog.ts';
import { createSavePlaces } from '#exports/save-places.ts';
import { runProcess } from '#kit/process/run-process.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';
import { isolatedSubdir } from '../start/isolated-run.ts';

const THUMB_MS = 20_000;

/** Saves and lists finished films, and reports them. Needs the renderer. */
export function buildExports(core: Core): Concern {
  const { shell, os, brand, args, slots, jobBoard } = core;
  const { renderer } = slots;
  const { smokeOutputDir } = args;
  const { productName } = brand;
  const madeFiles = createMadeFiles();
  slots.madeFiles = madeFiles;
  const systemVideosDir = () => shell.getPath('videos');
  const { probeMediaPath } = core.mediaProbe;
  const log = (message: string) => core.log('export-library', message);
  const excludeRoots = () => [core.folders.shortsTempRoot(), core.folders.getSourceMediaDir()];
  const library = createExportLibraryStore({
    filePath: core.inUserData('export-library.json'),
    excludeRoots,
  });
  slots.exportLibrary = library;
  const batchStop = createBatchStop();
  const thumbs = createLibraryThumbs({
    dir: core.inUserData('export-library-thumbs'),
    ffmpeg: (ffmpegArgs) =>
      runProcess(core.resolveMediaBinary('ffmpeg'), ffmpegArgs, { timeoutMs: THUMB_MS }),
    isExporting: () => batchStop.running() || core.heavyMedia.shortRendersActive() > 0,
    log,
  });
  const recordExport = createRecordExport({
    library,
    probeMediaPath,
    onExported: (seconds) => core.capture('export_done', { seconds }),
    log,
  });
  slots.recordExport = recordExport;
  const finishFilm = createFinishFilm({
    labelAiExport: (...film) => slots.labelAiExport(...film),
    madeFiles,
    recordExport,
  });
  slots.finishFilm = finishFilm;

  const videosDir = () =>
    args.videosDir ?? isolatedSubdir(args.userDataDir, 'Videos') ?? shell.getPath('videos');
  const defaultExportDir = () => (smokeOutputDir ? '' : join(videosDir(), productName));
  const quickSave = createQuickSave({
    file: core.inUserData('last-export-dir.json'),
    defaultDir: defaultExportDir,
  });
  const exportFolder = createExportFolderStore({
    filePath: core.inUserData('export-folder.json'),
    os,
    videosDir: systemVideosDir,
    smokeOutputDir,
    quickSave,
  });
  slots.exportFolderStore = exportFolder;
  const savePlaces = createSavePlaces({
    askSavePath: createSaveDialog({ saveDialog: os.saveDialog, smokeOutputDir }),
    quickSave,
    videosDir: systemVideosDir,
    smokeOutputDir,
    readExports: async () => (await library.snapshot()).entries,
  });
  slots.filmPlaces = { askShortSavePath: savePlaces.askShortSavePath, defaultExportDir };

  const { renderShortPayloadToFile } = renderer;
  const showShortsRenderNotification = createRenderNotice({
    os,
    productName,
    smokeOutputDir,
  });

  return {
    register(frame) {
      registerExportChannels(frame, {
        savePlaces,
        quickSave,
        madeFiles,
        jobBoard,
        os,
        productName,
        smokeOutputDir,
        renderShortPayloadToFile,
        finishFilm,
        showShortsRenderNotification,
      });
      registerBatchChannels(frame, {
        batchStop,
        exportFolder,
        jobBoard,
        renderShortPayloadToFile,
        finishFilm,
        showShortsRenderNotification,
        notifyIfAway: core.notifyIfAway,
        logFailure: (message, stack) => slots.diagLog?.write('render-batch', message, stack),
      });
      registerUnmadeChannels(frame, core.inUserData('unmade-clips.json'));
      registerFolderChannels(frame, {
        exportFolder,
        batchStop,
        madeFiles,
        library,
        quickSave,
        os,
        videosDir: systemVideosDir,
        smokeOutputDir,
      });
      registerExportLibraryChannels(frame, {
        library,
        thumbs,
        madeFiles,
        exportFolder,
        excludeRoots,
        probeMediaPath,
        readSeenMarks: () => slots.readSeenMarks(),
        os,
        videosDir: systemVideosDir,
        smokeOutputDir,
        log,
      });
    },
    idle: () => Promise.all([quickSave.idle(), library.idle()]),
  };
}
