import type { CutFrame, Design, Segment } from '../project-types.ts';

const FRAMING_FIELDS = [
  'videoZoom',
  'videoAlignX',
  'videoAlignY',
  'faceFollow',
  'dualFrame',
] as const satisfies (keyof Design)[];

/** Whether the user has chosen for the whole clip which part of the picture is visible. */
export const isFramedByHand = (design: Design): boolean =>
  FRAMING_FIELDS.some((field) => design[field] !== undefined);

/** The framing with which a cut is shown. Undefined when it has that of the clip. */
export const shownFrame = (
  { frame, autoFrame }: Pick<Segment, 'frame' | 'autoFrame'>,
  isClipFramed: boolean,
): CutFrame | undefined => frame ?? (isClipFramed ? undefined : autoFrame);
