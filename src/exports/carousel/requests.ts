import type { SourceSeconds } from '#shared/clocks.ts';
import type { CarouselAspect } from '#shared/render/carousel.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { SaveCause } from '#shared/save-cause.ts';

export interface CarouselRequest {
  payload: RenderPayload;
  aspect: CarouselAspect;
  /** The scenes, in the order of the stills. */
  seconds: SourceSeconds[];
  title?: string;
}

export type CarouselReason = 'busy' | 'invalid' | 'folder' | 'disk' | 'cancelled' | 'failed';

export type CarouselAnswer = ({ ok: true } | { ok: false; reason: CarouselReason; cause?: SaveCause }) & {
  /** Stills that were made, of so many asked for. */
  count: number;
  total?: number;
  /** Scenes that the film leaves out. */
  skipped?: number;
  /** The path of the first still. */
  first?: string;
};

export interface CarouselRequests {
  'qx:shorts:carousel:save': (request: CarouselRequest) => CarouselAnswer;
  /** The still that is being drawn is finished. `ok`: a carousel was running. */
  'qx:shorts:carousel:cancel': () => { ok: boolean };
}

export interface CarouselPushes {
  'qx:shorts:carousel:progress': { done: number; total: number };
}
