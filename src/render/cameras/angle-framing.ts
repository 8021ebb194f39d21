/** Which face framing a picture gets, when a cut may be drawn from two cameras and a still shows one moment. */
import { framingAt } from '#geometry/face-path.ts';
import type { FaceFraming, PlanSegment } from '#shared/render/render-types.ts';

/** A face is framed only in the picture in which it was found. */
export function angleFaceFraming(
  { angle, faceInAngle }: Pick<PlanSegment, 'angle' | 'faceInAngle'>,
  isDrawnFromAngle: boolean,
  framing: FaceFraming | null,
): FaceFraming | null {
  const foundInAngle = Boolean(angle) && faceInAngle === true;
  return isDrawnFromAngle === foundInAngle ? framing : null;
}

/** A moving framing as it stands at a moment of its cut: a still can't carry expressions of time. */
export function faceFramingAt(framing: FaceFraming | null, secondsIntoCut: number): FaceFraming | null {
  if (!framing?.path) return framing;
  const { zoom, alignX, alignY } = framingAt(framing.path, Math.max(0, secondsIntoCut || 0));
  return { zoom, alignX, alignY };
}
