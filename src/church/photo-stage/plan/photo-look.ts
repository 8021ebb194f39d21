/** Facts that the core has found out about a photo or clip. */
import type { Box } from '#geometry/crop-framing.ts';
import type { Point } from '#shared/render/caption-types.ts';
import type { MediaKind } from './stage-plan.ts';

/** Values per second in `ClipFacts.motion`. */
export const MOTION_FPS = 4;

export interface ClipFacts {
  /** Seconds that were examined, at most ten minutes. */
  duration: number;
  /** Width as shown, after the clip was turned. */
  width: number;
  height: number;
  hasAudio: boolean;
  /** Amount of motion from 0 to 1. */
  motion: number[];
  /** Seconds at which the scene changes. */
  cuts: number[];
  /** Path of the small copy for the preview. */
  proxy: string;
  faces: Box[];
}

/** For a clip, these facts describe its middle frame. */
export interface PhotoLook {
  /** An id such as "p01". Plans and contents refer to a picture by `file` instead. */
  id: string;
  /** The picked path, or for another file that has the same path later, the path with a number. */
  file: string;
  path: string;
  /** Tells the file from another one that has the same path later, such as one on the next memory card. */
  fingerprint: string;
  kind: MediaKind;
  /** Path of the upright copy that a bake reads. */
  normPath: string;
  thumbPath: string;
  /** Width of the upright copy. */
  width: number;
  height: number;
  /** Boxes in shares of the picture. `person` uses the same unit. */
  faces: Box[];
  person: Point | null;
  luma: number;
  tone: { u: number; v: number; sat: number };
  /** Date as YYYY-MM-DD. */
  taken: string | null;
  /** Local time as YYYY-MM-DDTHH:MM:SS. For a clip, the seconds are missing. */
  takenAt: string | null;
  /** Sharpness from 0 to 1. */
  sharp: number;
  /** Difference hash with 16 hexadecimal digits, for finding similar pictures. */
  hash: string;
  /** The same only in copies of a picture. */
  print?: string;
  video?: ClipFacts;
}

/** The facts for the page, with addresses instead of the run's paths. */
export interface PageLook extends Omit<PhotoLook, 'fingerprint' | 'normPath' | 'thumbPath' | 'video'> {
  thumbUrl: string;
  video?: Omit<ClipFacts, 'proxy'> & { proxyUrl?: string };
}

/** Fingerprint of a picture that couldn't be measured or has a single colour. */
export const ZERO_HASH = '0'.repeat(16);

const FINGERPRINT = /^[0-9a-f]{16}$/;

/** Returns in how many of their 64 bits two fingerprints differ. An invalid fingerprint differs in all of them. */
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
