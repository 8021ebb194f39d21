import type { CutFrame, Design, Segment } from '../project-types.ts';

const FRAMING_FIELDS = [
  'videoZoom',
  'videoAlignX',
  'videoAlignY',
  'faceFollow',
  'dualFrame',
] as const satisfies (keyof Design)[];

/**
 * Whether the user has chosen for the whole clip which part of the picture a cut shows. A face can only be followed where
 * it is known: not in a cut that was added later, nor in another clip that has got this look.
 */
export const isFramedByHand = (design: Design, { face }: Pick<Segment, 'face'>): boolean =>
  FRAMING_FIELDS.some((field) => design[field] !== undefined && (field !== 'faceFollow' || Boolean(face)));

/** The framing with which a cut is shown. Undefined when it has that of the clip. */
export const shownFrame = (
  { frame, autoFrame }: Pick<Segment, 'frame' | 'autoFrame'>,
  isClipFramed: boolean,
): CutFrame | undefined => frame ?? (isClipFramed ? undefined : autoFrame);
