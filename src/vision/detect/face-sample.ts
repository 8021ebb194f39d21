import type { Box } from '#geometry/crop-framing.ts';
import { clamp, finiteNumber } from '#shared/numbers.ts';

/** Fractions of the frame. */
export interface FaceBox extends Box {
  /**
   * How much the mouth, and the eyes with the forehead, moved until the paired frame, from 0 to 1. Null without such a
   * frame.
   */
  mouth?: number | null;
  head?: number | null;
  /** Only present when the model found the face. */
  score?: number;
}

/** Faces in one frame. A sample without a size couldn't be read, which is different from showing no face. */
export interface FaceSample {
  width?: number;
  height?: number;
  faces: FaceBox[];
}

export interface DetectOptions {
  /** False finds small faces and profiles far better, but takes longer. */
  fastMode?: boolean;
  maxDetectedFaces?: number;
  /** Parts of the frame that are also searched separately, to find the small faces of a crowd. */
  tiles?: readonly Box[];
  /** For each frame, the picture a moment later. With it, `mouth` and `head` are measured. */
  pairs?: readonly (Uint8Array | null | undefined)[];
}

/** A detector belongs to one job, which must always dispose of it. */
export interface FaceDetector {
  /** Returns one sample for each JPEG, or null when this machine can't detect faces. */
  detect(jpegs: readonly Uint8Array[], options?: DetectOptions): Promise<FaceSample[] | null>;
  available(): Promise<boolean>;
  dispose(): void;
}

export const mostFaces = ({ maxDetectedFaces }: DetectOptions) =>
  clamp(Math.round(finiteNumber(maxDetectedFaces) || 4), 1, 16);

export const wasRead = (sample: FaceSample | undefined): sample is Required<FaceSample> =>
  (sample?.width ?? 0) > 0 && (sample?.height ?? 0) > 0;

/** Returns width divided by height of the first readable frame. */
export function aspectOf(samples: readonly FaceSample[]): number | undefined {
  const sample = samples.find(wasRead);
  return sample && sample.width / sample.height;
}
