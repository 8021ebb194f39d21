import { framingAt, pathWithin } from '#geometry/face-path.ts';
import type { FaceRules } from '#render/cuts/cut-framing.ts';
import { framingForFace, withPunchIn } from './face-framing.ts';
import { trackPath } from './follow-path.ts';
import { easeFromPrevious } from './path-ease.ts';

/** The same for the film, its stills, its cover and the stage. */
export const FACE_RULES: FaceRules = {
  framingForFace,
  withPunchIn,
  trackPath,
  pathWithin,
  framingAt,
  easeFromPrevious,
};
