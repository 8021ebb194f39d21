import { join } from 'node:path';
import { createSaveDialog } from '#exports/save-dialog.ts';
import { HANG_MS, runProcess } from '#kit/process/run-process.ts';
import { dropThumbResultsFor } from '#templates/thumbs/drop-results.ts';
import { registerThumbBoard } from '#templates/thumbs/thumb-board.ts';
import { createThumbPictures } from '#templates/thumbs/thumb-pictures.ts';
import { createFreeTools } from '#templates/tools/free-tools.ts';
import { findVideoFaces } from '#vision/detect/video-faces.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';

/** Provides tools for a single video, and the thumbnail board. Needs the renderer, and the faces for crops. */
export function buildTools(core: Core): Concern {
  const { os, slots, folders, queues, resolveMediaBinary } = core;
  const { renderer } = slots;
  const { smokeOutputDir } = core.args;
  const askSavePath = createSaveDialog({ saveDialog: os.saveDialog, smokeOutputDir });
  const tools = createFreeTools({
    os,
    askSavePath,
    probe: core.mediaProbe,
    resolveMediaBinary,
    createShortsTempDir: core.tempFolders.createShortsTempDir,
    dropRenderTempDir: core.tempFolders.dropRenderTempDir,
    findFaces: (path, seconds) =>
      findVideoFaces(path, seconds, { ...slots.faces, heavyFinderTurn: queues.heavyFinderTurn }),
    smokePick: smokeOutputDir ? core.env.QX_SMOKE_TOOL_PICK : undefined,
  });
  core.busyTests.set(tools.freeToolBusy, 'file');
  slots.toolVideoPath = (token) => tools.toolInputs.get(token)?.path ?? null;
  let thumbBoard: ReturnType<typeof registerThumbBoard> | undefined;

  return {
    register({ registerTrustedShortsHandle: register }) {
      tools.register(register);
      thumbBoard = registerThumbBoard({
        register,
        toolInputs: tools.toolInputs,
        toolOutputs: tools.toolOutputs,
        renderFrame: renderer.frames.renderShortPayloadToFrame,
        askSavePath,
        log: (line) => core.log('thumb-board', line),
        ai: {
          client: () => slots.aiCreateClient,
          account: core.account.sessionUserId,
          dir: join(folders.shortsTempRoot(), 'thumb-ai'),
          recordPath: core.inUserData('thumb-ai.json'),
          resultsDir: core.inUserData('thumb-results'),
          ...createThumbPictures((args) =>
            runProcess(resolveMediaBinary('ffmpeg'), args, {
              timeoutMs: HANG_MS,
              killSignal: 'SIGKILL',
            }),
          ),
        },
      });
      const { dropInput } = thumbBoard;
      const projectsDir = folders.getProjectsRootDir();
      core.removalFollowers.add(({ project }) => dropThumbResultsFor(project, { projectsDir, dropInput }));
    },
    stop: () => void tools.cancel(),
    idle: async () => thumbBoard?.idle(),
  };
}
