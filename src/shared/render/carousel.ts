/** A photo carousel: scenes of a clip as numbered still pictures for a photo post. */
import { areCaptionsHome, captionHomeOf, withTitleHome } from '../project/looks/text-home.ts';
import type { RenderPayload } from './render-payload.ts';

export const CAROUSEL_ASPECTS = ['4:5', '1:1'] as const;
export type CarouselAspect = (typeof CAROUSEL_ASPECTS)[number];

export const CAROUSEL_MAX = 10;

const SCENE_SLACK_SECONDS = 0.05;

/** Payload fields that a still picture doesn't need, or that would make it smaller. */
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

/** Texts that nobody has moved stand where the editor puts them in this frame. */
export function carouselRenderPayload(payload: RenderPayload, aspect: CarouselAspect): RenderPayload {
  const { title, captionOffsetY } = payload;
  const look = { ...payload, positionPreset: payload.textPositionPreset };
  const still = {
    ...payload,
    aspect,
    captionOffsetY: areCaptionsHome(look) ? captionHomeOf({ ...look, aspect }) : captionOffsetY,
    ...(title && { title: withTitleHome(title, payload, { ...payload, aspect }) }),
  };
  for (const key of DROPPED_KEYS) delete still[key];
  return still;
}

/** Whether a still shows another scene than asked for. That happens when the film leaves out the wanted moment. */
export const isOtherScene = (asked: number, drawn: number) => Math.abs(drawn - asked) > SCENE_SLACK_SECONDS;
