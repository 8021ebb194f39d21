import type { CutFrame, Design, Segment } from '../project-types.ts';

const MOVED_FIELDS = ['videoZoom', 'videoAlignX', 'videoAlignY'] as const satisfies (keyof Design)[];

/**
 * Whether the user has chosen for the whole clip which part of the picture a cut shows. Faces are followed only in cuts
 * that were searched for that, even if nobody is in them: not in a cut that was added later, nor in another clip that has
 * got this look. Two frames belong to the source, so a cut of a second camera has one picture.
 */
export const isFramedByHand = (
  design: Design,
  { face, faceTrack, faceAngle, angle }: Pick<Segment, 'face' | 'faceTrack' | 'faceAngle' | 'angle'>,
): boolean =>
  MOVED_FIELDS.some((field) => design[field] !== undefined) ||
  (design.dualFrame !== undefined && !angle) ||
  (design.faceFollow !== undefined && Boolean(face ?? faceTrack) && faceAngle === angle);

/** The framing with which a cut is shown. Undefined when it has that of the clip. */
export const shownFrame = (
  { frame, autoFrame }: Pick<Segment, 'frame' | 'autoFrame'>,
  isClipFramed: boolean,
): CutFrame | undefined => frame ?? (isClipFramed ? undefined : autoFrame);
