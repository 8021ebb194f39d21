/**
 * Moving stickers are APNG files with one fixed frame rate, so that film and stage count their frames in the same way.
 */
import { roundTo } from '../../numbers.ts';
import { asRecord } from '../../record.ts';
import type { ImageLayer } from '../project-types.ts';

export type AnimatedMeta = NonNullable<ImageLayer['animated']>;

export const ANIM_FPS = 25;
export const ANIM_MAX_FRAMES = 250;
export const ANIM_MAX_SIDE = 720;
/** Tolerance for rounding errors when seconds are multiplied by the frame rate. */
const EPSILON = 1e-6;

/** Returns null for a picture that doesn't move. */
export function normalizeAnimated(value: unknown): AnimatedMeta | null {
  const { frames, fps } = asRecord(value) ?? {};
  if (typeof frames !== 'number' || !Number.isInteger(frames) || fps !== ANIM_FPS) return null;
  return frames >= 1 && frames <= ANIM_MAX_FRAMES ? { frames, fps, seconds: roundTo(frames / fps, 3) } : null;
}

/** Returns how many times the file must play to last this many seconds. */
export function animLoops(seconds: number, { frames, fps }: AnimatedMeta): number {
  return Math.max(1, Math.ceil((seconds * fps) / frames - EPSILON));
}

/** Returns the frame that shows this many seconds after the picture appeared. */
export function apngFrameAt(seconds: number, { frames, fps }: AnimatedMeta): number {
  return seconds > 0 ? Math.floor(seconds * fps + EPSILON) % frames : 0;
}
