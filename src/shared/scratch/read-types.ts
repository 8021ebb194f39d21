/** What the page sends to `scratch.read`, and what it gets back. All reading happens on this computer. */
import type { Size } from '../render/render-types.ts';

/** The longest text from a document or a link, in UTF-16 code units. */
export const SCRATCH_TEXT_MAX = 20_000;
export const SCRATCH_PDF_BYTES_MAX = 2 * 2 ** 20;
export const SCRATCH_PDF_PAGES_MAX = 20;
export const SCRATCH_PHOTOS_MAX = 10;
/** The largest size of a shrunk photo. */
export const SCRATCH_PHOTO_BYTES_MAX = 64 * 2 ** 10;
export const SCRATCH_VIDEOS_MAX = 5;
/** How many seconds of one of the user's videos are examined, from its start. */
export const SCRATCH_VIDEO_SECONDS_MAX = 60;
/** In the church edition: the most photos of a bulletin or a notice. */
export const PAGES_MAX = 4;

/** The kinds of documents by file extension in lower case. */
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
  /** `pdf` holds the whole file in base64. */
  | { ok: true; name: string; pdf: string; pages: number }
  | { ok: false; reason: 'type' | 'size' | 'pages' | 'failed' };

/** A JPEG in its upright orientation, with its size. */
export interface SmallPicture extends Size {
  base64: string;
}

export interface ShrunkPhoto extends SmallPicture {
  /** The photo's index in the list of paths. */
  index: number;
}

export type PhotoKind = 'product' | 'lifestyle' | 'screen' | 'detail' | 'banner';

/** A 9:16 part of a long product picture, in shares of its height. `path` can be used like that of a photo. */
export interface PhotoSlice extends SmallPicture {
  top: number;
  bottom: number;
  path: string;
}

/**
 * A photo with what sorting found out about it. These fields are absent in the church edition and when sorting failed.
 */
export interface SortedPhoto extends ShrunkPhoto {
  /** Where the application keeps the full-size photo. */
  path?: string;
  kind?: PhotoKind;
  /** The share of the photo that text covers, 0 to 1. */
  textShare?: number;
  /** Whether the photo is selected before the user chooses. */
  pick?: boolean;
  slices?: PhotoSlice[];
}

export interface ShrinkResult<Photo extends ShrunkPhoto = ShrunkPhoto> {
  ok: true;
  photos: Photo[];
  failed: { index: number; reason: 'size' | 'failed' }[];
  /** How many paths were ignored, because one call reads only so many. */
  dropped: number;
}

export interface OwnVideoClip {
  start: number;
  end: number;
  /** A rating from 0 to 1 by motion, faces and sharpness. */
  score: number;
  motion: number;
  faces: number;
  /** The name of a file in the folder for held files. The file may be missing. */
  thumb: string;
  /** The centre of the largest face, as a share of the width. */
  focus?: number;
  words?: string;
  /** A small JPEG in base64 for the request that writes the script. */
  frame?: string;
}

/** One of the user's own videos. The size is the visible one, after any rotation. */
export interface OwnVideo extends Size {
  path: string;
  /** How many seconds of the video were examined. */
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
  /** The rating on the page, above 0 and at most 5. */
  rating?: number;
  reviews?: number;
}

export interface LinkPhoto extends SortedPhoto {
  path: string;
  /** The photo shows the inside or outside of a place. */
  space?: true;
  /** The photo is one of the first of a product on the page. */
  product?: true;
}

export interface LinkFailure {
  ok: false;
  reason: 'blocked' | 'video' | 'size' | 'type' | 'failed';
  shop?: true;
  place?: true;
}

/** What the church edition reads from a link: its text only. */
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
  /** `videos` exists only in the default edition, `pages` only in the church edition. */
  | { kind: 'photos' | 'videos' | 'pages'; paths: string[] };

/** The result for a kind of material that the edition doesn't offer. */
type Refused = { ok: false; reason: 'failed' };

export interface ScratchReadAnswers {
  link: LinkMaterial | LinkText | LinkFailure;
  doc: DocReadResult;
  photos: ShrinkResult<SortedPhoto>;
  videos: VideosReadResult | Refused;
  pages: ShrinkResult | Refused;
}

export type ScratchReadAnswer = ScratchReadAnswers[keyof ScratchReadAnswers];
