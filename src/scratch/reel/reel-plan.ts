/** Computes when the scenes of a reel begin and end, and holds values shared by all its parts. */
import { roundTo } from '#shared/numbers.ts';
import { type ReelPlan, SCENE_SECONDS } from '#shared/scratch/bake.ts';

export const REEL = {
  width: 1080,
  height: 1920,
  fps: 30,
  zoomTo: 1.06,
  crf: 18,
  audioKbps: 192,
} as const;

/**
 * Seconds of silence before each voice. Transcriptions often time the first word too early, so without it the word
 * would fall into the previous cut.
 */
const VOICE_LEAD = 0.15;
/** Share of the free height above a photo with padding. It keeps the photo's middle clear of title and captions. */
export const PRODUCT_Y = 0.45;
/** Lower edge of the title, as a share of the frame's height. */
export const TITLE_FLOOR = 0.23;
/** Shares of the frame that a screen capture leaves free for title and captions. */
export const SCREEN_BAND = { top: 0.25, bottom: 0.2 } as const;

export const round3 = (value: number): number => roundTo(value, 3);
export const framesOf = (seconds: number): number => Math.round(seconds * REEL.fps);
export const sumOf = (values: readonly number[]): number => values.reduce((sum, value) => sum + value, 0);
/** Returns 0 for an invalid length. */
export const lengthOr0 = (seconds: number): number => (Number.isFinite(seconds) && seconds > 0 ? seconds : 0);
export const sceneFrames = ({ start, end }: { start: number; end: number }): number =>
  framesOf(round3(end - start));

/** Every scene lasts a whole number of frames. */
export function reelPlan(scenes: readonly { voiceSeconds: number }[]): ReelPlan {
  let frames = 0;
  const times = scenes.map(({ voiceSeconds }) => {
    const start = frames / REEL.fps;
    const wanted = Math.max(lengthOr0(voiceSeconds) + SCENE_SECONDS.pad, SCENE_SECONDS.min);
    frames += Math.ceil(wanted * REEL.fps - 1e-6);
    return { start: round3(start), end: round3(frames / REEL.fps), voiceAt: round3(start + VOICE_LEAD) };
  });
  return { scenes: times, duration: round3(frames / REEL.fps) };
}
