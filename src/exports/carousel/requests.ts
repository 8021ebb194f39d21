import type { SourceSeconds } from '#shared/clocks.ts';
import type { CarouselAspect } from '#shared/render/carousel.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { SaveCause } from '#shared/save-cause.ts';

export interface CarouselRequest {
  payload: RenderPayload;
  aspect: CarouselAspect;
  /** The moments to draw, in the order of the pictures. */
  seconds: SourceSeconds[];
  title?: string;
}

export type CarouselReason = 'busy' | 'invalid' | 'folder' | 'disk' | 'cancelled' | 'failed';

export type CarouselAnswer = ({ ok: true } | { ok: false; reason: CarouselReason; cause?: SaveCause }) & {
  /** How many pictures were made. `total` is how many were requested. */
  count: number;
  total?: number;
  /** How many scenes were skipped, because the film leaves them out. */
  skipped?: number;
  /** The path of the first picture. */
  first?: string;
};

export interface CarouselRequests {
  'qx:shorts:carousel:save': (request: CarouselRequest) => CarouselAnswer;
  /** Stops the carousel after the current picture. `ok` tells whether one was being made. */
  'qx:shorts:carousel:cancel': () => { ok: boolean };
}

export interface CarouselPushes {
  'qx:shorts:carousel:progress': { done: number; total: number };
}
