import { join } from 'node:path';
import { createPlateFolder, type PlateFolder } from '#audio/plates/plate-folder.ts';
import type { createPlateLookup } from '#audio/plates/plate-lookup.ts';
import { createPlatePrune, PRUNE_START_DELAY_MS } from '#audio/plates/plate-prune.ts';
import { createPlateRequests } from '#audio/plates/plate-requests.ts';
import { createPlateStore } from '#audio/plates/plate-store.ts';
import { createEnsureModels, MODEL_MANIFESTS } from '#audio/plates/separation-models.ts';
import { hasModelRuntime } from '#kit/models/model-runtime.ts';
import { fingerprintFile } from '#projects/fingerprint.ts';
import { projectsForPrune, usedSourceOf } from '#projects/projects-for-prune.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';

export type Plates = ReturnType<typeof createPlateLookup> & Pick<PlateFolder, 'gatherVoiceOnlyPlate'>;

/** Makes copies of a source with its music removed or halved. Needs the source library. */
export function buildPlates(core: Core): Concern {
  const { slots, heavyMedia } = core;
  const separating = core.queues.separatingVoiceKeys;
  const ffmpegPath = () => core.resolveMediaBinary('ffmpeg');
  const folder = createPlateFolder(core.inUserData());
  const store = createPlateStore(folder.dir, ffmpegPath);
  const { lookup, status, separate } = createPlateRequests({
    store,
    isTimelineSourceAllowed: slots.sourceLibrary.isTimelineSourceAllowed,
    fingerprintFile,
    probeStreams: core.mediaProbe.probeStreams,
    hasModelRuntime: hasModelRuntime(),
    ensureModels: createEnsureModels(core.inUserData('models', 'spleeter'), () =>
      MODEL_MANIFESTS.map(core.resolveManifest),
    ),
    separating,
    ffmpegPath,
    workerPath: join(core.shell.appDir, 'core', 'voice-separation-worker.mjs'),
  });
  const prune = createPlatePrune({
    folder,
    projectsForPrune: () => projectsForPrune(core.folders.getProjectsRootDir()),
    fingerprintFile,
    separating,
    musicLevelBusyKeys: store.musicLevelBusyKeys,
    rendersActive: heavyMedia.shortRendersActive,
    log: core.log,
  });
  slots.plates = { ...lookup, gatherVoiceOnlyPlate: folder.gatherVoiceOnlyPlate };
  heavyMedia.afterRenders.add(prune.rendersEnded);
  core.removalFollowers.add(({ project }) => prune.dropPlatesOf(usedSourceOf(project)));
  core.busyTests.set(() => separating.size + store.musicLevelBusyKeys().length > 0, null);

  return {
    register({ registerTrustedShortsHandle: handle }) {
      handle('qx:shorts:voice:status', status);
      handle('qx:shorts:voice:separate', separate);
      handle('qx:shorts:voice-only:clear', async () => {
        const pruned = await prune.clear();
        return pruned ? { ok: true, ...pruned } : { ok: false };
      });
    },
    start() {
      void prune.removeStaleParts();
      setTimeout(prune.startVoiceOnlyPrune, PRUNE_START_DELAY_MS).unref();
    },
  };
}
