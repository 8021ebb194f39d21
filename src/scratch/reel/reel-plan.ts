/** Computes when the scenes of a reel begin and end, and holds values shared by all its parts. */
import { roundTo } from '#shared/numbers.ts';
import { CAPTIONS_FROM, type ReelPlan, SCENE_SECONDS } from '#shared/scratch/bake.ts';
import type { PictureFit } from '#shared/scratch/shots.ts';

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

export const round3 = (value: number): number => roundTo(value, 3);
/** The highest edge of a picture that begins below the title, as a share of the frame's height. */
export const BELOW_TITLE = 0.25;
/** Where a whole picture may stand, in shares of the frame's height. Captions cover only what nobody needs to read. */
export const BANDS: Readonly<Record<Exclude<PictureFit, 'cover'>, { top: number; height: number }>> = {
  contain: { top: 0, height: 1 },
  price: { top: BELOW_TITLE, height: 0.55 },
  screen: { top: BELOW_TITLE, height: round3(CAPTIONS_FROM - BELOW_TITLE) },
};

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
