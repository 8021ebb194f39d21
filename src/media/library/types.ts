/** What the user's library is made of, as page and core both know it. Nothing here leads to Node. */
import type { AnimatedMeta } from '../animated-picture.ts';

const IMAGE_KINDS = ['backgrounds', 'layers', 'brand-mark', 'thumbnails'] as const;
/** The kinds that have a folder under the library's root. */
export const ASSET_KINDS = [...IMAGE_KINDS, 'videos'] as const;
/** Music and fonts lie in folders of their own, under the names that their writers gave them. */
export const LIBRARY_KINDS = [...ASSET_KINDS, 'music', 'fonts'] as const;

export type ImageKind = (typeof IMAGE_KINDS)[number];
export type AssetKind = (typeof ASSET_KINDS)[number];
export type LibraryKind = (typeof LIBRARY_KINDS)[number];
/** Where a picked or dropped file enters. Pictures reach their other kinds by a copy. */
export type EntryKind = 'layers' | 'videos' | 'music' | 'fonts';

export const isImageKind = (kind: LibraryKind): kind is ImageKind =>
  IMAGE_KINDS.some((each) => each === kind);

/** Of one drop; later ones are left out. */
export const MAX_DROP_FILES = 20;

/** What is known of a picture or a video. */
export interface AssetFacts {
  /** As it is shown: a turned photo or phone video has its sides swapped. */
  width?: number;
  height?: number;
  durationSeconds?: number;
  animated?: AnimatedMeta;
}

export interface AssetItem extends AssetFacts {
  kind: LibraryKind;
  file: string;
  path: string;
  sizeBytes: number;
  /** When it was last added. */
  modifiedMs: number;
  /** The user removed it, but something still uses it. */
  hidden?: true;
  /** Pictures and videos only. */
  url?: string;
  /** Music only. */
  label?: string;
  /** Fonts only; null when the file can't be read. */
  family?: string | null;
  hangul?: boolean | null;
}

export interface AddedFile extends AssetFacts {
  file: string;
  path: string;
  family?: string;
  /** A moving picture that could only be stored as a still. */
  firstFrame?: true;
  /** A moving picture of which only the beginning fitted. */
  trimmed?: true;
}

export interface LibraryAddResult {
  added: (AddedFile & { kind: EntryKind })[];
  failed: { name: string; reason: string }[];
}

/** In bytes, while a video is taken in. */
export interface AddProgress {
  name: string;
  done: number;
  total: number;
}

export type AddLibraryFiles = (
  paths: readonly string[],
  onProgress?: (progress: AddProgress) => void,
) => Promise<LibraryAddResult>;

export interface Refusal {
  ok: false;
  reason: string;
}

export type AddAnswer = ({ ok: true } & AddedFile) | Refusal;

/** `copied` is false when the same sound was there already. */
export type MusicCopy = { ok: true; file: string; path: string; copied: boolean } | Refusal;

/** Who may use a file; "unknown" stands for every doubt. */
export const USAGE_KINDS = ['projects', 'keep', 'templates', 'unknown'] as const;
export type UsageKind = (typeof USAGE_KINDS)[number];

export type AssetRemoveAnswer =
  { ok: true; removed: true } | { ok: true; hidden: true; usedBy: number; usedIn: UsageKind[] } | Refusal;

/** `from` holds the names of the projects that use it. */
export interface OtherProjectMaterials {
  items: (AssetItem & { from: string[] })[];
  voices: (Pick<AssetItem, 'path' | 'file' | 'sizeBytes' | 'modifiedMs'> & { from: string[] })[];
}
