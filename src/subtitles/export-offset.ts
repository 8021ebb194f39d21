/**
 * How much later captions stand in the finished file than on the body: the file may begin with a one-frame still,
 * an intro video and a cover card. The render joins those by the same decisions.
 */

import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { MediaInfo } from '#shared/render/render-types.ts';
import { getBodyStartInFinal } from '#timing/playback-speed.ts';

interface ExportOffsetServices {
  /** The path of an attached video that may be used; null for any other. */
  pickAttachedVideo(video: RenderPayload['introVideo']): Promise<string | null> | string | null;
  probeMediaPath(path: string): Promise<MediaInfo>;
  /** The length that an attached video takes in the file; 0 when the render leaves it out. */
  attachedVideoSeconds(media: MediaInfo | null): number;
  pickedThumbnail(payload: RenderPayload): Promise<object | null> | object | null;
  resolveIntroCover(payload: RenderPayload): { introCoverEnabled: boolean };
}

export function createCaptionExportOffset(services: ExportOffsetServices) {
  return async function captionExportOffsetSeconds(payload: RenderPayload): Promise<number> {
    const video = await services.pickAttachedVideo(payload.introVideo);
    const media = video ? await services.probeMediaPath(video).catch(() => null) : null;
    return getBodyStartInFinal({
      thumbnailStill: (await services.pickedThumbnail(payload)) !== null,
      introVideoSeconds: services.attachedVideoSeconds(media),
      introCover: services.resolveIntroCover(payload).introCoverEnabled,
    });
  };
}
