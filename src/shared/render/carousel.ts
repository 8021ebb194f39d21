/** A photo carousel: scenes of a clip as numbered stills, for a photo post. */
import type { RenderPayload } from './render-payload.ts';

export const CAROUSEL_ASPECTS = ['4:5', '1:1'] as const;
export type CarouselAspect = (typeof CAROUSEL_ASPECTS)[number];

export const CAROUSEL_MAX = 10;

const SCENE_SLACK_SECONDS = 0.05;

/** A still has no use for these, or they would make it smaller. */
const DROPPED_KEYS = [
  'renderQuality',
  'introVideo',
  'endingVideo',
  'introCover',
  'bgm',
  'narration',
  'ending',
  'thumbnailImage',
  'thumbnailAt',
] as const;

export function carouselRenderPayload(payload: RenderPayload, aspect: CarouselAspect): RenderPayload {
  const still = { ...payload, aspect };
  for (const key of DROPPED_KEYS) delete still[key];
  return still;
}

/** Asked for a moment that the film leaves out, the engine draws the clip's usual scene instead. */
export const isOtherScene = (asked: number, drawn: number) => Math.abs(drawn - asked) > SCENE_SLACK_SECONDS;
