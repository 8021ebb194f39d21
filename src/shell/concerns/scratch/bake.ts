import { createBakes, registerBakeChannels } from '#scratch/reel/bake/bakes.ts';
import type { Concern } from '../../concerns.ts';
import type { Core } from '../../core.ts';

/** Bakes the reel from a flow's scenes. Needs the source library. */
export function buildScratchBake(core: Core): Concern {
  const { slots, tempFolders } = core;
  const { sourceLibrary } = slots;
  const bakes = createBakes({
    scratchRoot: core.folders.scratchRoot(),
    fontsDir: core.folders.getBuiltInFontsDir(),
    plain: core.brand.flavor === 'church',
    log: core.log,
    sourceLibrary,
    resolveMediaBinary: core.resolveMediaBinary,
    withHeavyMediaLock: core.heavyMedia.withHeavyMediaLock,
    createWorkDir: tempFolders.createShortsTempDir,
    dropWorkDir: tempFolders.dropRenderTempDir,
    newTextDetector: () => slots.newTextDetector(),
    newFaceDetector: () => slots.faces.newFaceDetector('picture'),
    bgmStore: () => slots.music.getBgmStore(),
  });
  slots.bakeScratchFlow = bakes.bakeScratchFlow;

  return {
    register: ({ registerTrustedShortsHandle: handle }) => registerBakeChannels(handle, bakes),
    stop: () => void bakes.stopBakes(),
  };
}
