/** Moving stickers are APNG files of one fixed frame rate, so that film and stage can count their frames alike. */
import { roundTo } from '#shared/numbers.ts';
import type { ImageLayer } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';

export type AnimatedMeta = NonNullable<ImageLayer['animated']>;

export const ANIM_FPS = 25;
export const ANIM_MAX_FRAMES = 250;
export const ANIM_MAX_SIDE = 720;
/** Room for the noise of multiplying seconds. */
const EPSILON = 1e-6;

/** Null for a picture that is drawn still. */
export function normalizeAnimated(value: unknown): AnimatedMeta | null {
  const { frames, fps } = asRecord(value) ?? {};
  if (typeof frames !== 'number' || !Number.isInteger(frames) || fps !== ANIM_FPS) return null;
  return frames >= 1 && frames <= ANIM_MAX_FRAMES ? { frames, fps, seconds: roundTo(frames / fps, 3) } : null;
}

/** How often the file has to play to last so long. */
export function animLoops(seconds: number, { frames, fps }: AnimatedMeta): number {
  return Math.max(1, Math.ceil((seconds * fps) / frames - EPSILON));
}

/** The frame that shows so many seconds after the picture came on. */
export function apngFrameAt(seconds: number, { frames, fps }: AnimatedMeta): number {
  return seconds > 0 ? Math.floor(seconds * fps + EPSILON) % frames : 0;
}
