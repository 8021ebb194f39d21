/** What the page hands to `scratch.read`, and what it gets back. Nothing of it has left this computer. */
import type { Size } from '../render/render-types.ts';

/** In UTF-16 code units, for a document's text and a link's. */
export const SCRATCH_TEXT_MAX = 20_000;
export const SCRATCH_PDF_BYTES_MAX = 2 * 2 ** 20;
export const SCRATCH_PDF_PAGES_MAX = 20;
export const SCRATCH_PHOTOS_MAX = 10;
/** Of a shrunk photo. */
export const SCRATCH_PHOTO_BYTES_MAX = 64 * 2 ** 10;
export const SCRATCH_VIDEOS_MAX = 5;
/** Only the beginning of an own video is looked at. */
export const SCRATCH_VIDEO_SECONDS_MAX = 60;
/** Photos of a bulletin or a notice, in the church edition. */
export const PAGES_MAX = 4;

/** By a file name's extension, in lower case. */
export const DOC_KINDS = {
  '.txt': 'text',
  '.md': 'text',
  '.markdown': 'text',
  '.srt': 'caption',
  '.vtt': 'caption',
  '.docx': 'docx',
  '.hwpx': 'hwpx',
  '.pdf': 'pdf',
} as const;

export type DocReadResult =
  | { ok: true; name: string; text: string; truncated?: true }
  /** `pdf` is the whole file in base64. */
  | { ok: true; name: string; pdf: string; pages: number }
  | { ok: false; reason: 'type' | 'size' | 'pages' | 'failed' };

/** An upright JPEG with its size. */
export interface SmallPicture extends Size {
  base64: string;
}

export interface ShrunkPhoto extends SmallPicture {
  /** Its place in the list of paths. */
  index: number;
}

export type PhotoKind = 'product' | 'lifestyle' | 'screen' | 'detail' | 'banner';

/** A 9:16 window of a long detail picture, in shares of its height. `path` may be named like a photo of the user. */
export interface PhotoSlice extends SmallPicture {
  top: number;
  bottom: number;
  path: string;
}

/** A photo has none of these fields in the church edition, nor when its sorting failed. */
export interface SortedPhoto extends ShrunkPhoto {
  kind?: PhotoKind;
  /** How much of it text covers, 0 to 1. */
  textShare?: number;
  /** Whether it is used unless the user says otherwise. */
  pick?: boolean;
  slices?: PhotoSlice[];
}

export interface ShrinkResult<Photo extends ShrunkPhoto = ShrunkPhoto> {
  ok: true;
  photos: Photo[];
  failed: { index: number; reason: 'size' | 'failed' }[];
  /** Paths beyond the most that one call reads. */
  dropped: number;
}

export interface OwnVideoClip {
  start: number;
  end: number;
  /** 0 to 1, of motion, a face and sharpness. */
  score: number;
  motion: number;
  faces: number;
  /** A file name in the held folder. The file may be missing. */
  thumb: string;
  /** The middle of the biggest face, as a share of the width. */
  focus?: number;
  words?: string;
  /** A small JPEG in base64, for the plan request. */
  frame?: string;
}

/** The size is the one that is shown, after any rotation. */
export interface OwnVideo extends Size {
  path: string;
  /** The length that was looked at. */
  seconds: number;
  audio: boolean;
  clips: OwnVideoClip[];
}

interface ReadVideo extends OwnVideo {
  index: number;
}

export type OwnVideoFailure = 'unreadable' | 'too-big';

export interface VideosReadResult {
  ok: true;
  videos: ReadVideo[];
  failed: { index: number; reason: OwnVideoFailure }[];
}

export interface LinkFacts {
  price?: number;
  /** Above 0, at most 5. */
  rating?: number;
  reviews?: number;
}

export interface LinkPhoto extends SortedPhoto {
  /** The saved file in the held folder. */
  path: string;
  /** It shows the inside or outside of a place. */
  space?: true;
  /** One of the first photos of what the page sells. */
  product?: true;
}

export interface LinkFailure {
  ok: false;
  reason: 'blocked' | 'video' | 'size' | 'type' | 'failed';
  shop?: true;
  place?: true;
}

/** All that the church edition reads of a link. */
export interface LinkText {
  ok: true;
  url: string;
  title: string;
  text: string;
}

export interface LinkMaterial extends LinkText {
  facts: LinkFacts;
  photos: LinkPhoto[];
  videos: ReadVideo[];
  via: 'fetch' | 'window';
}

export type ScratchReadRequest =
  | { kind: 'link'; url: string }
  | { kind: 'doc'; path: string }
  /** `videos` only in the default edition, `pages` only in the church edition. */
  | { kind: 'photos' | 'videos' | 'pages'; paths: string[] };

/** A kind that the edition doesn't offer. */
type Refused = { ok: false; reason: 'failed' };

export interface ScratchReadAnswers {
  link: LinkMaterial | LinkText | LinkFailure;
  doc: DocReadResult;
  photos: ShrinkResult<SortedPhoto>;
  videos: VideosReadResult | Refused;
  pages: ShrinkResult | Refused;
}

export type ScratchReadAnswer = ScratchReadAnswers[keyof ScratchReadAnswers];
