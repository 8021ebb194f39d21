/** What the core found out about a photo or a clip. */
import type { Box } from '#geometry/crop-framing.ts';
import type { Point } from '#shared/render/caption-types.ts';
import type { MediaKind } from './stage-plan.ts';

/** Values a second in `ClipFacts.motion`. */
export const MOTION_FPS = 4;

export interface ClipFacts {
  /** The seconds that were looked at: ten minutes at most. */
  duration: number;
  /** As shown, so after the clip's rotation. */
  width: number;
  height: number;
  hasAudio: boolean;
  /** 0 to 1. */
  motion: number[];
  /** The seconds at which the scene changes. */
  cuts: number[];
  /** The path of the preview's copy. */
  proxy: string;
  faces: Box[];
}

/** A clip is measured on its middle frame. */
export interface PhotoLook {
  /** "p01" and so on. Plans and contents name a picture by `file`. */
  id: string;
  /** The picked path. */
  file: string;
  kind: MediaKind;
  /** The upright copy that a bake reads. */
  normPath: string;
  thumbPath: string;
  /** Of the upright copy. */
  width: number;
  height: number;
  /** In shares of the picture, as is `person`. */
  faces: Box[];
  person: Point | null;
  luma: number;
  tone: { u: number; v: number; sat: number };
  /** YYYY-MM-DD */
  taken: string | null;
  /** YYYY-MM-DDTHH:MM:SS in local time; of a clip without the seconds. */
  takenAt: string | null;
  /** 0 to 1. */
  sharp: number;
  /** A difference hash of 16 hexadecimal digits. */
  hash: string;
  video?: ClipFacts;
}

/** A look as the page gets it: addresses in place of the run's paths. */
export interface PageLook extends Omit<PhotoLook, 'normPath' | 'thumbPath' | 'video'> {
  thumbUrl: string;
  video?: Omit<ClipFacts, 'proxy'> & { proxyUrl?: string };
}

/** The fingerprint of a picture that could not be measured, or has one flat colour. */
export const ZERO_HASH = '0'.repeat(16);

const FINGERPRINT = /^[0-9a-f]{16}$/;

/** In how many of their 64 bits two fingerprints differ. What is no fingerprint differs in all. */
export function hammingOf(one: string, other: string): number {
  if (!FINGERPRINT.test(one) || !FINGERPRINT.test(other)) return 64;
  let bits = 0;
  for (const from of [0, 8]) {
    let unequal =
      Number.parseInt(one.slice(from, from + 8), 16) ^ Number.parseInt(other.slice(from, from + 8), 16);
    for (; unequal !== 0; unequal &= unequal - 1) bits += 1;
  }
  return bits;
}
