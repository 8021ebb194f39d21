/*
 * Passes pictures to a model worker and turns its answers into those of a `FaceDetector`. An
 * unsupported machine gives null or false, while other errors reject.
 */
import { createModelWorker, isUnsupported } from '#kit/models/model-worker.ts';
import { type FaceDetector, mostFaces } from './face-sample.ts';
import type { FaceCalls } from './face-worker.ts';

function nullIfUnsupported(error: unknown): null {
  if (isUnsupported(error)) return null;
  throw error;
}

/** The model searches a crowd in one large picture, for which the page engine needs tiles. */
export function createModelDetector(workerPath: string, modelPath: string): FaceDetector {
  const worker = createModelWorker<FaceCalls>(workerPath);
  return {
    detect(jpegs, options = {}) {
      const { fastMode = true, tiles, pairs } = options;
      // Only the presence of tiles counts, and it overrides `fastMode`. A 1080x1920 frame is then
      // searched at 1280x2276, but at 720x1280 when "careful".
      const search = tiles?.length ? 'crowd' : fastMode ? 'fast' : 'careful';
      return worker
        .call('detect', { modelPath, jpegs, pairs, search, most: mostFaces(options) })
        .catch(nullIfUnsupported);
    },
    available: () =>
      worker.call('load', modelPath).then(
        () => true,
        (error) => nullIfUnsupported(error) ?? false,
      ),
    dispose: worker.dispose,
  };
}
