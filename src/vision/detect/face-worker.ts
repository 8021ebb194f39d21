// Runs as a separate process that the core starts for one job.
import sharp from 'sharp';
import { loadModel, serveModel, type Tensor } from '#kit/models/serve-model.ts';
import type { Size } from '#shared/render/render-types.ts';
import { faceMotion, type Pixels } from './face-boxes.ts';
import { facesIn, inputSize, type ModelSearch, toInput } from './face-model.ts';
import type { DetectOptions, FaceSample } from './face-sample.ts';

interface FaceJob extends Pick<DetectOptions, 'pairs'> {
  modelPath: string;
  jpegs: readonly Uint8Array[];
  search: ModelSearch;
  most: number;
}

sharp.cache(false);
sharp.concurrency(1);

/**
 * Forcing an alpha channel gives four bytes per pixel, the step that `toInput` uses. "fill" yields
 * exactly the requested size, even if rounding shifts the proportions slightly.
 */
async function decode(jpeg: Uint8Array, size?: Size): Promise<Pixels> {
  const picture = size ? sharp(jpeg).resize({ ...size, fit: 'fill' }) : sharp(jpeg);
  const { data, info } = await picture
    .toColourspace('srgb')
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true });
  return { data, width: info.width, height: info.height };
}

/**
 * Keeps the frame at its own size for the sample's dimensions and `faceMotion`, beside the copy
 * for the model. In a "fast" search, 480x270 becomes 640x360, so the JPEG is decoded twice.
 */
async function prepare(jpeg: Uint8Array, search: ModelSearch) {
  const own = await decode(jpeg);
  const size = inputSize(own, search);
  return {
    own,
    scaled: size.width === own.width && size.height === own.height ? own : await decode(jpeg, size),
  };
}

/** The calls of a job come one after another, so they can share this memory. */
let input: Tensor | undefined;

const calls = {
  async load(modelPath: string): Promise<void> {
    await loadModel(modelPath);
  },

  async detect({ modelPath, jpegs, pairs, search, most }: FaceJob): Promise<FaceSample[]> {
    const model = await loadModel(modelPath);
    // The catch is attached at once, because a frame decoded ahead may fail while the model is
    // still running. Past the last frame this is undefined.
    const frameAt = (index: number) => jpegs[index] && prepare(jpegs[index], search).catch(() => undefined);
    const samples: FaceSample[] = [];
    let coming = frameAt(0);
    for (let index = 0; index < jpegs.length; index++) {
      const frame = await coming;
      // The next frame is decoded in another thread while the model processes this one.
      coming = frameAt(index + 1);
      // Overwrites the previous frame's input, so the model's run on that frame must have ended,
      // as the await below ensures.
      if (frame) input = toInput(frame.scaled, input);
      const outputs = frame && (await model.run({ [model.inputNames[0]!]: input! }).catch(() => null));
      if (!frame || !outputs) {
        // An unreadable frame or a failed run still adds a sample, which keeps samples aligned
        // with `jpegs`. Without a size, `wasRead` rejects it.
        samples.push({ faces: [] });
        continue;
      }
      const { own, scaled } = frame;
      const faces = facesIn(outputs, scaled, most);
      // The later picture is decoded only if this frame has a face to measure.
      const pair = faces.length > 0 && pairs?.[index];
      const later = pair ? await decode(pair).catch(() => null) : null;
      samples.push({
        width: own.width,
        height: own.height,
        faces: pairs ? faces.map((face) => ({ ...face, ...faceMotion(own, later, face) })) : faces,
      });
    }
    return samples;
  },
};
export type FaceCalls = typeof calls;

serveModel(calls);
