/**
 * How much later captions appear in the finished file than on the clip's body. The file may begin with a still of one
 * frame, an intro video and a cover card. The render uses the same rules to join them.
 */

import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { MediaInfo } from '#shared/render/render-types.ts';
import { getBodyStartInFinal } from '#timing/playback-speed.ts';

interface ExportOffsetServices {
  /** The path of an attached video; null when it can't be used. */
  pickAttachedVideo(video: RenderPayload['introVideo']): Promise<string | null> | string | null;
  probeMediaPath(path: string): Promise<MediaInfo>;
  /** How long an attached video lasts in the file; 0 when the render leaves it out. */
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
