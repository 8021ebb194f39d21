// Decides which part of a video the crop tool keeps. The preview and the saved file use the same rules.
import type { Box } from '#geometry/crop-framing.ts';
import { clamp } from '#shared/numbers.ts';
import type { ToolOptions } from '#shared/video-tools.ts';

type CropAspect = ToolOptions['crop']['aspect'];

export const CROP_RATIOS: Readonly<Record<CropAspect, number>> = {
  '9:16': 9 / 16,
  '1:1': 1,
  '4:5': 4 / 5,
  '16:9': 16 / 9,
};

/** Room for hair and ears on each side of a face, in sizes of the face. */
const HEAD_ROOM = 0.4;

/** The kept part in fractions of the picture. `place` is 0 for its left or upper end and 1 for the other one. */
export function cropWindow(videoAspect: number, aspect: CropAspect, place: number): Box {
  const share = CROP_RATIOS[aspect] / videoAspect;
  const [w, h] = [Math.min(1, share), Math.min(1, 1 / share)];
  return { x: (1 - w) * place, y: (1 - h) * place, w, h };
}

/** Returns the place that keeps most of the faces whole. Large faces count more; without any, it is the middle. */
export function placeOfFaces(faces: readonly Box[], videoAspect: number, aspect: CropAspect): number {
  const { w, h } = cropWindow(videoAspect, aspect, 0);
  const size = Math.min(w, h);
  const heads = faces.map((face) => {
    const [start, length] = w < h ? [face.x, face.w] : [face.y, face.h];
    const [from, to] = [start - HEAD_ROOM * length, start + (1 + HEAD_ROOM) * length];
    return { from: Math.max(0, from), to: Math.min(1, to), weight: face.w * face.h };
  });
  let best = { weight: 0, middle: 0.5 };
  for (const first of heads) {
    const kept = heads.filter(
      (head) => head === first || (head.from >= first.from && head.to <= first.from + size),
    );
    const weight = kept.reduce((sum, head) => sum + head.weight, 0);
    const middle = (first.from + Math.max(...kept.map(({ to }) => to))) / 2;
    if (weight > best.weight) best = { weight, middle };
  }
  return size < 1 ? clamp((best.middle - size / 2) / (1 - size), 0, 1) : 0.5;
}
