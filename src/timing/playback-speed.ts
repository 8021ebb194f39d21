/**
 * The clip's speed and its effect on lengths. Captions are drawn before the speed is applied, so they speed up together
 * with the picture, and their times are never divided by it.
 */
import type { JoinedSeconds, PlayedSeconds } from '#shared/clocks.ts';
import { FINAL_FRAME_RATE } from '#shared/limits.ts';
import { decimalText } from '#shared/numbers.ts';

export const TITLE_CARD_DURATION_SECONDS = 1.2;
export const ENDING_CARD_DURATION_SECONDS = 1.8;

/**
 * The filter that plays the picture faster or slower. It also chooses the frames for the new speed, which keeps them
 * within half a frame of the sound.
 */
export function retimeFilter(rate: number, frameRate?: number): string {
  if (rate === 1) return '';
  const resample = frameRate && frameRate > 0 ? `,fps=${decimalText(frameRate)}` : '';
  return `,setpts=PTS/${decimalText(rate)}${resample}`;
}

export function getSpeedAudioFilter(speed = 1): string {
  return speed === 1 ? '' : `,atempo=${decimalText(speed)}`;
}

/** How long a part of the clip's body lasts when it is played. */
export function getSpedUpDuration(seconds: JoinedSeconds | undefined, speed = 1): PlayedSeconds {
  return seconds && seconds > 0 ? seconds / speed : 0;
}

interface BeforeBody {
  /** The file begins with a chosen still picture that lasts one frame. */
  thumbnailStill?: boolean;
  introVideoSeconds?: number;
  introCover?: boolean;
  frameRate?: number;
}

/** The second at which the clip's body begins in the finished file. Subtitle files are delayed by this. */
export function getBodyStartInFinal({
  thumbnailStill,
  introVideoSeconds = 0,
  introCover,
  frameRate = FINAL_FRAME_RATE,
}: BeforeBody): number {
  const still = thumbnailStill ? 1 / (frameRate > 0 ? frameRate : FINAL_FRAME_RATE) : 0;
  const video = Number.isFinite(introVideoSeconds) ? Math.max(0, introVideoSeconds) : 0;
  return still + video + (introCover ? TITLE_CARD_DURATION_SECONDS : 0);
}
