/**
 * How much later captions appear in the finished file than on the clip's body. The file may begin with a still of one
 * frame, an intro video and a cover card. The render uses the same rules to join them.
 */

import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { MediaInfo } from '#shared/render/render-types.ts';
import { ENDING_CARD_DURATION_SECONDS, getBodyStartInFinal } from '#timing/playback-speed.ts';

interface ExportOffsetServices {
  /** The path of an attached video; null when it can't be used. */
  pickAttachedVideo(video: RenderPayload['introVideo']): Promise<string | null> | string | null;
  probeMediaPath(path: string): Promise<MediaInfo | null>;
  /** How long an attached video lasts in the file; 0 when the render leaves it out. */
  attachedVideoSeconds(media: MediaInfo | null): number;
  pickedThumbnail(payload: RenderPayload): Promise<object | null> | object | null;
  resolveIntroCover(payload: RenderPayload): { introCoverEnabled: boolean };
}

async function videoSeconds(services: ExportOffsetServices, attached: RenderPayload['introVideo']) {
  const video = await services.pickAttachedVideo(attached);
  const media = video ? await services.probeMediaPath(video).catch(() => null) : null;
  return services.attachedVideoSeconds(media);
}

export function createCaptionExportOffset(services: ExportOffsetServices) {
  return async function captionExportOffsetSeconds(payload: RenderPayload): Promise<number> {
    return getBodyStartInFinal({
      thumbnailStill: (await services.pickedThumbnail(payload)) !== null,
      introVideoSeconds: await videoSeconds(services, payload.introVideo),
      introCover: services.resolveIntroCover(payload).introCoverEnabled,
    });
  };
}

/** Returns by how much the finished file is longer than the clip's body. */
export function createSecondsAroundBody(services: ExportOffsetServices) {
  const secondsBefore = createCaptionExportOffset(services);
  return async (payload: RenderPayload): Promise<number> => {
    const card = payload.ending ? ENDING_CARD_DURATION_SECONDS : 0;
    return (await secondsBefore(payload)) + card + (await videoSeconds(services, payload.endingVideo));
  };
}
