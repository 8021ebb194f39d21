import { existsSync } from 'node:fs';
import { realpath } from 'node:fs/promises';
import { createKeptStills } from '#projects/kept-stills.ts';
import { openSample } from '#projects/sample.ts';
import { registerSourceLooks } from '#projects/source-looks.ts';
import { createAngleAdder } from '#projects/sources/angles.ts';
import { createTimelineMedia } from '#projects/timeline-media.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';

/** Provides thumbnails and waveforms of sources, sample videos and second cameras. Needs the source library. */
export function buildSourceMedia(core: Core): Concern {
  const { slots, folders, mediaProbe: probe, resolveMediaBinary, push } = core;
  const { projectStore: projects, sourceLibrary: library } = slots;
  const projectsDir = folders.getProjectsRootDir();
  const { isLibraryFile } = core.libraryPaths;
  const sampleDir = folders.getSampleAssetsDir();
  const keptStills = createKeptStills(core.inUserData('stills'));

  return {
    register({ registerTrustedShortsHandle: handle }) {
      handle(
        'qx:shorts:media:prepare-timeline',
        createTimelineMedia({
          projectsDir,
          projects,
          probe,
          resolveMediaBinary,
          push,
          isTimelineSourceAllowed: library.isTimelineSourceAllowed,
          withHeavyMediaLock: core.heavyMedia.withHeavyMediaLock,
        }),
      );
      registerSourceLooks(handle, {
        probe,
        resolveMediaBinary,
        resolveSource: async (path) =>
          slots.toolVideoPath?.(path) ??
          (await library.resolveLibrarySource(path)) ??
          (await slots.madeFiles.resolvePlayable(path)) ??
          (isLibraryFile(path) ? await realpath(path) : null),
        createShortsTempDir: core.tempFolders.createShortsTempDir,
        dropRenderTempDir: core.tempFolders.dropRenderTempDir,
        keptStills,
      });
      handle('qx:shorts:sample:open', (_event, payload) =>
        openSample(existsSync(sampleDir) ? sampleDir : null, payload?.id, async (path) => {
          const { filePath } = await library.persistShortsSourceVideo(path);
          return library.createVideoFilePayload(filePath, { sourceType: 'local-file' });
        }),
      );
      handle(
        'qx:shorts:angles:add',
        createAngleAdder({
          projectsDir,
          probe,
          resolveMediaBinary,
          openDialog: core.os.openDialog,
          persistShortsSourceVideo: library.persistShortsSourceVideo,
        }),
      );
    },
    start: () => void keptStills.prune(),
  };
}
