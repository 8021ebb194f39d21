import { join } from 'node:path';
import { registerFinderChannels } from '#vision/finders/finder-channels.ts';
import { createTextDetector } from '#vision/finders/text-detector.ts';
import type { Concern } from '../concerns.ts';
import type { Core } from '../core.ts';

/** Finds black bars, held objects and text in a source's pictures. Needs the source library. */
export function buildFinders({ shell, slots, folders, mediaProbe, resolveMediaBinary }: Core): Concern {
  const { sourceLibrary } = slots;
  const newTextDetector = () =>
    createTextDetector({
      // The page engine can only use text recognition of the operating system, and Linux has none.
      createWindow: process.platform === 'linux' ? undefined : (options) => shell.createWindow(options),
      pageFile: join(shell.appDir, 'ui', 'blank.html'),
      workerPath: join(shell.appDir, 'core', 'text-worker.mjs'),
      modelPath: join(folders.getTextModelDir(), 'ch_PP-OCRv4_det_infer.onnx'),
    });
  slots.newTextDetector = newTextDetector;

  return {
    register: ({ registerTrustedShortsHandle: handle }) =>
      registerFinderChannels(handle, {
        isTimelineSourceAllowed: sourceLibrary.isTimelineSourceAllowed,
        decodedPicture: mediaProbe.decodedPicture,
        resolveMediaBinary,
        newTextDetector,
      }),
  };
}
