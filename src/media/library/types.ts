/** Types of the user's library, shared by page and core. This file must not import Node modules. */
import type { AnimatedMeta } from '#shared/project/layers/animated-picture.ts';

const IMAGE_KINDS = ['backgrounds', 'layers', 'brand-mark', 'thumbnails'] as const;
/** The kinds that have a folder under the library's root. */
export const ASSET_KINDS = [...IMAGE_KINDS, 'videos'] as const;
/** Music and fonts have folders outside the library's root and keep the names that their stores gave them. */
export const LIBRARY_KINDS = [...ASSET_KINDS, 'music', 'fonts'] as const;

export type ImageKind = (typeof IMAGE_KINDS)[number];
export type AssetKind = (typeof ASSET_KINDS)[number];
export type LibraryKind = (typeof LIBRARY_KINDS)[number];
/** The kind under which a picked or dropped file is added. Other kinds of pictures are made by copying. */
export type EntryKind = 'layers' | 'videos' | 'music' | 'fonts';

export const isImageKind = (kind: LibraryKind): kind is ImageKind =>
  IMAGE_KINDS.some((each) => each === kind);

/** Most files taken from one drop. Further ones are ignored. */
export const MAX_DROP_FILES = 20;

/** What is known of a picture or a video. */
export interface AssetFacts {
  /** Width as shown: the sides of a turned photo or phone video are swapped. */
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
  /** Time of the latest addition. */
  modifiedMs: number;
  /** Set when the user removed the file while something still used it. */
  hidden?: true;
  /** Only for pictures and videos. */
  url?: string;
  /** The name under which the user knows the file. Absent for fonts, and where it is unknown. */
  label?: string;
  /** Only for fonts. Null when the file can't be read. */
  family?: string | null;
  hangul?: boolean | null;
}

export interface AddedFile extends AssetFacts {
  file: string;
  path: string;
  family?: string;
  /** Set when a moving picture could only be stored as a still. */
  firstFrame?: true;
  /** Set when only the beginning of a moving picture could be stored. */
  trimmed?: true;
}

export interface LibraryAddResult {
  /** `name` is the name of the file that was added. */
  added: (AddedFile & { kind: EntryKind; name: string })[];
  failed: { name: string; reason: string }[];
}

/** Progress in bytes while a video is added. */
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

/** `copied` is false when the same sound existed already. */
export type MusicCopy = { ok: true; file: string; path: string; copied: boolean } | Refusal;

/** What may use a file. "unknown" means that the uses can't be determined. */
export const USAGE_KINDS = ['projects', 'keep', 'templates', 'unknown'] as const;
export type UsageKind = (typeof USAGE_KINDS)[number];

export type AssetRemoveAnswer =
  { ok: true; removed: true } | { ok: true; hidden: true; usedBy: number; usedIn: UsageKind[] } | Refusal;

/** `from` lists the names of the projects that use the file. */
export interface OtherProjectMaterials {
  items: (AssetItem & { from: string[] })[];
  voices: (Pick<AssetItem, 'path' | 'file' | 'sizeBytes' | 'modifiedMs'> & { from: string[] })[];
}
