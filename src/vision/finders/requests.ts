import type { Box } from '#geometry/crop-framing.ts';
import type { OkAnswer } from '#shared/answer.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import type { SourceCrop } from '#shared/project/project-types.ts';

interface OfSource {
  projectId: string;
  videoPath: string;
}

export interface Span {
  from: SourceSeconds;
  to: SourceSeconds;
}

/** A box given by its centre, in fractions of the frame. */
export type ProductBox = Record<'cx' | 'cy' | 'w' | 'h', number>;

export interface ProductFinding {
  /** Usual place of the object. */
  product: ProductBox | null;
  /** Times at which it is held up to the camera. */
  held: Span[];
  away: Span[];
  places: (Span & ProductBox)[];
  /** Why the moving area is no held object. */
  reason: 'few' | 'with-face' | 'places' | null;
  /** Share of the frames in which it is visible. */
  shown: number;
}

/** Fractions of the source's frame. */
export interface SubtitleBand {
  band: Box | null;
  /** Share of the frames that have text in the band's strongest row. */
  frequency: number;
  frames: number;
  /** Small text that doesn't move, such as a logo. */
  statics: Box[];
}

export interface FinderRequests {
  'qx:shorts:source:bars': (payload: OfSource & Span) => OkAnswer<{ crop: SourceCrop | null; cached?: true }>;
  'qx:shorts:product:find': (
    payload: OfSource & Span & { aspect: number; faceRows: readonly (readonly number[])[] },
  ) => OkAnswer<ProductFinding & { elapsedMs: number; cached?: true }>;
  'qx:shorts:text:find-subtitles': (
    payload: OfSource & { segments: { start: SourceSeconds; end: SourceSeconds }[] },
  ) => OkAnswer<SubtitleBand>;
}
