import type { FaceBox, FaceSample } from '../detect/face-sample.ts';
import type { SampledCut } from '../track/face-track.ts';

export const faceAt = (cx: number, h = 0.2, more?: Partial<FaceBox>): FaceBox => ({
  x: cx - h / 4,
  y: 0.4 - h / 2,
  w: h / 2,
  h,
  ...more,
});

/** A slight movement back and forth, like that of a living face. */
export const sway = (index: number) => (index % 2 === 0 ? 0.003 : -0.003);

export const samplesOf = (length: number, faces: (index: number) => FaceBox[]): FaceSample[] =>
  Array.from({ length }, (_, index) => ({ width: 640, height: 360, faces: faces(index) }));

/** The cut starts at 0 and has four samples per second. */
export function cutOf(length: number, faces: (index: number) => FaceBox[]): SampledCut {
  const samples = samplesOf(length, faces);
  return { samples, times: samples.map((_, index) => index / 4), from: 0, to: length / 4 };
}
