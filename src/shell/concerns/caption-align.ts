import { totalmem } from 'node:os';
import { join } from 'node:path';
import { registerAlignChannels } from '#captions/align/align-channels.ts';
import { createCaptionAlignController } from '#captions/align/caption-align-controller.ts';
import { OFFICIAL_MANIFEST, VOCABULARY_MANIFEST } from '#captions/align/caption-align-model.ts';
import { hasModelRuntime } from '#kit/models/model-runtime.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';

/** Aligns words exactly with their sound. */
export function buildCaptionAlign(core: Core): Concern {
  const aligner = createCaptionAlignController({
    userDataDir: core.inUserData(),
    ffmpegPath: core.resolveMediaBinary('ffmpeg'),
    workerPath: join(core.shell.appDir, 'core', 'caption-align-worker.mjs'),
    totalMemoryBytes: Number(core.env.QX_PRECISION_TOTAL_MEMORY_BYTES) || totalmem(),
    hasRuntime: hasModelRuntime(),
    manifest: core.resolveManifest(OFFICIAL_MANIFEST),
    vocabManifest: core.resolveManifest(VOCABULARY_MANIFEST),
    lock: core.heavyLock,
    fetchImpl: (url, request) =>
      core.os.fetch(url, {
        ...request,
        headers: { ...request?.headers, 'User-Agent': core.brand.userAgent },
      }),
    emit: (state) => core.push('qx:shorts:precision-align:state', state),
  });
  return {
    register: (frame) => registerAlignChannels(frame.registerTrustedShortsHandle, aligner),
    stop() {
      aligner.cancelDownload();
      aligner.cancelAlign();
    },
  };
}
