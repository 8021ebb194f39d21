import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { fingerprintFile } from '#projects/fingerprint.ts';
import { projectDir, projectFile } from '#projects/project-id.ts';
import { registerMaskChannels, type WithPersonSegmenter } from '#vision/masks/mask-channels.ts';
import { maskFrameStarts, readPersonMaskMetas } from '#vision/masks/mask-files.ts';
import { startMaskRefiner } from '#vision/masks/mask-refiner.ts';
import { MASK_DIR } from '#vision/masks/person-mask.ts';
import { stopAllSync } from '#vision/masks/write-mask.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';

/** Returns how film and stage find a project's person masks. */
export function maskStoreOf({ folders }: Core) {
  const maskDirOf = (projectId: string) =>
    join(projectDir(folders.getProjectsRootDir(), projectId), MASK_DIR);
  return {
    fingerprintFile,
    maskDirOf,
    readMasks: (projectId: string) => readPersonMaskMetas(maskDirOf(projectId)),
    maskFrameStarts,
  };
}

/** Separates people from the background. Needs the source library. */
export function buildPersonMasks(core: Core): Concern {
  const { shell, slots, queues, folders } = core;
  const { sourceLibrary } = slots;
  const withPersonSegmenter: WithPersonSegmenter = (work, signal) =>
    queues.personMaskQueue.run(
      () => queues.heavyFinderTurn.run(() => work(queues.sharedPersonSegmenter()), signal),
      signal,
    );
  slots.withPersonSegmenter = withPersonSegmenter;

  return {
    register({ registerTrustedShortsHandle: handle }) {
      registerMaskChannels(handle, {
        ...maskStoreOf(core),
        withPersonSegmenter,
        isTimelineSourceAllowed: sourceLibrary.isTimelineSourceAllowed,
        projectFileExists: (projectId) => existsSync(projectFile(folders.getProjectsRootDir(), projectId)),
        personMaskControllers: queues.personMaskControllers,
        startRefiner: (size) => startMaskRefiner(join(shell.appDir, 'core', 'refine-worker.mjs'), size),
        probe: core.mediaProbe,
        resolveMediaBinary: core.resolveMediaBinary,
        jobBoard: core.jobBoard,
        log: core.log,
      });
    },
    stop: queues.stopPersonMasks,
    end: stopAllSync,
  };
}
