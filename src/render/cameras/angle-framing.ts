/** Chooses a picture's face framing, when a cut may come from two cameras and a still shows a single moment. */
import { framingAt } from '#geometry/face-path.ts';
import type { RenderCut } from '#shared/render/render-payload.ts';
import type { FaceFraming } from '#shared/render/render-types.ts';

/** A face's framing applies only to the camera in which the face was found. */
export function angleFaceFraming(
  { angle, faceInAngle }: Pick<RenderCut, 'angle' | 'faceInAngle'>,
  isDrawnFromAngle: boolean,
  framing: FaceFraming | null,
): FaceFraming | null {
  const foundInAngle = Boolean(angle) && faceInAngle === true;
  return isDrawnFromAngle === foundInAngle ? framing : null;
}

/** Converts a moving framing to a fixed one at a moment of its cut, because stills can't use time expressions. */
export function faceFramingAt(framing: FaceFraming | null, secondsIntoCut: number): FaceFraming | null {
  if (!framing?.path) return framing;
  const { zoom, alignX, alignY } = framingAt(framing.path, Math.max(0, secondsIntoCut || 0));
  return { zoom, alignX, alignY };
}
