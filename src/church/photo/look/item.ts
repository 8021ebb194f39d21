/** Functions for examining both photos and clips. */
import { unlessAborted } from '#kit/time-limit.ts';
import type { FaceSample } from '#vision/detect/face-sample.ts';
import type { ChurchDeps } from '../../hub/church-deps.ts';
import type { RefusalReason } from '../requests.ts';
import type { PhotoTools } from '../tools.ts';

/** Pixels. Large enough for a film of 1080×1920 with its zooms. */
export const PHOTO_LONG_SIDE = 2160;
export const FACE_SIDE = 640;

export interface LookSetting extends Pick<ChurchDeps, 'findFaces' | 'findPerson'> {
  tools: PhotoTools;
  workDir: string;
  signal: AbortSignal;
}

/** Ends the examination of one file. The others continue. */
export class Refused extends Error {
  override name = 'Refused';
  readonly reason: RefusalReason;

  constructor(reason: RefusalReason) {
    super(reason);
    this.reason = reason;
  }
}

/** Returns no faces when the detector is missing or fails. A stop doesn't wait for the detector's queue. */
export async function findFacesIn(
  jpegs: Buffer[],
  { findFaces, signal }: LookSetting,
): Promise<FaceSample[]> {
  const found = findFaces(jpegs, { signal }).catch(() => null);
  return (await unlessAborted(found, signal)) ?? [];
}

/** Scales down to this size, but never enlarges. */
export const fitInside = (side: number) =>
  `scale='min(${side},iw)':'min(${side},ih)':force_original_aspect_ratio=decrease`;

/** `length` is the short side, as a number or an ffmpeg expression. The long side is rounded to an even number. */
export const shortSideAt = (length: number | string) =>
  `scale='if(lte(iw,ih),${length},-2)':'if(lte(iw,ih),-2,${length})'`;

export const jpegOutput = (pad: string, quality: number, path: string) => [
  ...['-map', `[${pad}]`, '-frames:v', '1', '-q:v', `${quality}`, '-update', '1', path],
];
