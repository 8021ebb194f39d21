import { join } from 'node:path';
import { registerSpeakerChannels } from '#audio/speakers/speaker-channels.ts';
import { createSpeakerLabeler } from '#audio/speakers/speaker-precise.ts';
import { VOICE_PRINT_MODEL } from '#audio/speakers/voice-print-model.ts';
import { hasModelRuntime } from '#kit/models/model-runtime.ts';
import { runProcess } from '#kit/process/run-process.ts';
import { subjectOf } from '#server/account/server-token.ts';
import { createAnswerCache } from '#transcribe/server/answer-cache.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';

/** Finds out who speaks when in a source. Needs the source library. */
export function buildSpeakers(core: Core): Concern {
  const { sourceLibrary } = core.slots;
  const { speakerLabelControllers, talkLocalControllers, preparingTimelineIds } = core.queues;
  const cache = createAnswerCache(core.inUserData('speaker-cache'));
  core.busyTests.set(cache.hasUnwritten, 'unsaved');
  const ffmpegPath = () => core.resolveMediaBinary('ffmpeg');
  core.removalFollowers.add(({ id }) => {
    speakerLabelControllers.get(id)?.abort();
    talkLocalControllers.get(id)?.abort();
  });

  return {
    register(frame) {
      registerSpeakerChannels(frame, {
        isTimelineSourceAllowed: sourceLibrary.isTimelineSourceAllowed,
        labeler: createSpeakerLabeler({
          server: core.server,
          scopeOf: (token) => subjectOf(token) ?? token,
          cache,
          ffmpeg: (args, signal) => runProcess(ffmpegPath(), args, { signal }),
        }),
        speakerLabelControllers,
        createShortsTempDir: core.tempFolders.createShortsTempDir,
        dropRenderTempDir: core.tempFolders.dropRenderTempDir,
        hasModelRuntime: hasModelRuntime(),
        talkLocalControllers,
        preparingTimelineIds,
        modelPlace: () => ({
          manifest: core.resolveManifest(VOICE_PRINT_MODEL),
          dir: core.inUserData('models', 'voice-print'),
        }),
        jobBoard: core.jobBoard,
        ffmpegPath,
        workerPath: join(core.shell.appDir, 'core', 'voice-clusters-worker.mjs'),
      });
    },
    stop() {
      for (const hand of speakerLabelControllers.values()) hand.abort();
    },
  };
}
