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

/** By its centre, in fractions of the frame. */
export type ProductBox = Record<'cx' | 'cy' | 'w' | 'h', number>;

export interface ProductFinding {
  /** Where the object usually is. */
  product: ProductBox | null;
  /** When it is held up to the camera. */
  held: Span[];
  away: Span[];
  places: (Span & ProductBox)[];
  /** Why what moved is no held object. */
  reason: 'few' | 'with-face' | 'places' | null;
  /** The share of the frames that show it. */
  shown: number;
}

/** In fractions of the source's frame. */
export interface SubtitleBand {
  band: Box | null;
  /** The share of the frames that have text in the band's strongest row. */
  frequency: number;
  frames: number;
  /** Small text that stays in place, such as a logo. */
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
