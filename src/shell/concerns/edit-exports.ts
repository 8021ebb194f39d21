import { copyFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { registerCapcutChannels } from '#exports/capcut/capcut-channels.ts';
import { registerCaptionFileChannels } from '#exports/captions/caption-file-channels.ts';
import { registerCarouselExport } from '#exports/carousel/carousel-export.ts';
import { createSaveDialog } from '#exports/save-dialog.ts';
import { createSentSources } from '#exports/timelines/sent-sources.ts';
import { registerTimelineChannels } from '#exports/timelines/timeline-channels.ts';
import { freeBytesOf } from '#kit/file-facts.ts';
import { rename, rm } from '#kit/patient-files.ts';
import { runProcess } from '#kit/process/run-process.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';
import { isolatedSubdir } from '../start/isolated-run.ts';

const PROCESS_LIST_MS = 5000;

/**
 * Exports a clip in other forms than a film: as subtitles, photos or a timeline for another editor. Needs the stage and
 * the exports.
 */
export function buildEditExports(core: Core): Concern {
  const { shell, os, env, args } = core;
  const { renderer, stage, madeFiles, finishFilm, exportFolderStore, filmPlaces } = core.slots;
  const { smokeOutputDir } = args;
  const { platform } = process;
  const isolatedHome = isolatedSubdir(args.userDataDir, 'Home');
  const sentSources = createSentSources(core.inUserData('sent-sources.json'));
  core.slots.sourceLibrary.sources.users.set('timelines', sentSources.used);

  const services = {
    os,
    smokeOutputDir,
    productName: core.brand.productName,
    createShortsRenderPlan: renderer.createShortsRenderPlan,
    gatherVoiceOnlyPlate: core.slots.plates.gatherVoiceOnlyPlate,
    probeStreams: core.mediaProbe.probeStreams,
    computeCaptionRows: stage.computeCaptionRows,
    captionExportOffsetSeconds: stage.captionExportOffsetSeconds,
    askSavePath: createSaveDialog({ saveDialog: os.saveDialog, smokeOutputDir }),
    documentsDir: () => shell.getPath('documents'),
    rememberMade: madeFiles.remember,
    noteSent: sentSources.note,
  };

  return {
    register(frame) {
      registerTimelineChannels(frame, services);
      registerCaptionFileChannels(frame, services);
      registerCarouselExport(frame, {
        renderFrame: renderer.frames.renderShortPayloadToFrame,
        async resolveFolder() {
          const place = await exportFolderStore.resolveBatchFolder('remembered', '사진 묶음 저장할 폴더');
          return place?.folder ?? null;
        },
        freeBytes: freeBytesOf,
        remember: madeFiles.remember,
        now: Date.now,
        log: core.log,
      });
      registerCapcutChannels(frame, {
        ...services,
        store: {
          files: { copyFile, writeFile, rename, rm },
          platform,
          run: async (command, list) =>
            (await runProcess(command, list, { timeoutMs: PROCESS_LIST_MS })).stdout,
        },
        places: {
          platform,
          env,
          home: isolatedHome ?? shell.getPath('home'),
          localAppData: isolatedHome ? join(isolatedHome, 'AppData', 'Local') : process.env.LOCALAPPDATA,
        },
        capcutRootFile: core.inUserData('capcut-root.json'),
        sideDir: async () =>
          smokeOutputDir ?? (await exportFolderStore.get()) ?? filmPlaces.defaultExportDir(),
        askShortSavePath: filmPlaces.askShortSavePath,
        renderShortPayloadToFile: renderer.renderShortPayloadToFile,
        finishFilm,
      });
    },
  };
}
