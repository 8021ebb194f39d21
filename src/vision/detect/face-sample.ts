import type { Box } from '#geometry/crop-framing.ts';
import { clamp, finiteNumber } from '#shared/numbers.ts';

/** In fractions of the frame. */
export interface FaceBox extends Box {
  /** How much the mouth, and the eyes and forehead, moved until the pair frame: 0 to 1, null without a pair. */
  mouth?: number | null;
  head?: number | null;
  /** Only the model tells one. */
  score?: number;
}

/** What one frame shows. Without a size it could not be read, which is not the same as showing no face. */
export interface FaceSample {
  width?: number;
  height?: number;
  faces: FaceBox[];
}

export interface DetectOptions {
  /** False finds small faces and profiles far better, and takes longer. */
  fastMode?: boolean;
  maxDetectedFaces?: number;
  /** Parts of the frame that are searched on their own too, for the small faces of a crowd. */
  tiles?: readonly Box[];
  /** For each frame the picture a moment later: measures `mouth` and `head`. */
  pairs?: readonly (Uint8Array | null | undefined)[];
}

/** Belongs to one job, which disposes of it on every path. */
export interface FaceDetector {
  /** One sample for each JPEG; null where this machine can't find faces. */
  detect(jpegs: readonly Uint8Array[], options?: DetectOptions): Promise<FaceSample[] | null>;
  available(): Promise<boolean>;
  dispose(): void;
}

export const mostFaces = ({ maxDetectedFaces }: DetectOptions) =>
  clamp(Math.round(finiteNumber(maxDetectedFaces) || 4), 1, 16);

export const wasRead = (sample: FaceSample | undefined): sample is Required<FaceSample> =>
  (sample?.width ?? 0) > 0 && (sample?.height ?? 0) > 0;

/** Width ÷ height of the first frame that was read. */
export function aspectOf(samples: readonly FaceSample[]): number | undefined {
  const sample = samples.find(wasRead);
  return sample && sample.width / sample.height;
}
