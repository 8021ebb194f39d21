import { join } from 'node:path';
import { registerExportChannels } from '#exports/export-channels.ts';
import { createFinishFilm } from '#exports/finish-film.ts';
import { createMadeFiles } from '#exports/made-files.ts';
import { createRenderNotice } from '#exports/notices.ts';
import { createQuickSave } from '#exports/quick-save.ts';
import { createSaveDialog } from '#exports/save-dialog.ts';
import { createSavePlaces } from '#exports/save-places.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';
import { isolatedSubdir } from '../start/isolated-run.ts';

/** Finished films: where they go, and what is told of them. Needs what renders. */
export function buildExports(core: Core): Concern {
  const { shell, os, brand, args, slots, jobBoard } = core;
  const { renderer } = slots;
  if (!renderer) throw new Error('there is nothing to render with');
  const { smokeOutputDir } = args;
  const { productName } = brand;
  const madeFiles = createMadeFiles();
  slots.madeFiles = madeFiles;
  const finishFilm = createFinishFilm({
    labelAiExport: async (path, payload, meta) => (await slots.labelAiExport?.(path, payload, meta)) ?? null,
    madeFiles,
    recordExport: async (_path, { durationSeconds }) =>
      core.capture('export_done', { seconds: durationSeconds }),
  });
  slots.finishFilm = finishFilm;

  const videosDir = () =>
    args.videosDir ?? isolatedSubdir(args.userDataDir, 'Videos') ?? shell.getPath('videos');
  const quickSave = createQuickSave({
    file: core.inUserData('last-export-dir.json'),
    defaultDir: () => (smokeOutputDir ? '' : join(videosDir(), productName)),
  });
  const savePlaces = createSavePlaces({
    askSavePath: createSaveDialog({ saveDialog: os.saveDialog, smokeOutputDir }),
    quickSave,
    videosDir: () => shell.getPath('videos'),
    smokeOutputDir,
  });

  return {
    register: (frame) =>
      registerExportChannels(frame, {
        savePlaces,
        quickSave,
        madeFiles,
        jobBoard,
        os,
        productName,
        smokeOutputDir,
        renderShortPayloadToFile: renderer.renderShortPayloadToFile,
        finishFilm,
        showShortsRenderNotification: createRenderNotice({
          os,
          productName,
          smokeOutputDir,
          isUserAway: () => !core.mainWindow.window()?.isFocused(),
        }),
      }),
    idle: quickSave.idle,
  };
}
