/** The picture under the stage's texts: a still of the clip without text. */

import type { FrameOptions } from '#render/stills/frame-scene.ts';
import type { FrameResult } from '#render/stills/render-frame.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { FAST_PREVIEW_RENDER_SIZE, FINAL_RENDER_SIZE } from '#shared/limits.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';

/** `sourceSecond` is the moment that was drawn. It differs from the requested one when no cut shows that. */
export type StageBackdrop = Pick<FrameResult, 'frameUrl' | 'sourceSecond' | 'renderSize'>;

export function createStageBackdrop(
  renderShortPayloadToFrame: (payload: RenderPayload, options: FrameOptions) => Promise<FrameResult>,
) {
  return async function computeStageBackdrop({
    payload,
    sourceSecond,
    large = false,
  }: {
    payload: RenderPayload;
    sourceSecond: SourceSeconds;
    /** Renders a larger picture, for a stage on which the small one would look blurred. */
    large?: boolean;
  }): Promise<StageBackdrop> {
    const { frameUrl, ...drawn } = await renderShortPayloadToFrame(payload, {
      withoutText: true,
      atSourceSecond: sourceSecond,
      ...(large
        ? { renderSize: FINAL_RENDER_SIZE, format: 'jpg' }
        : { renderSize: FAST_PREVIEW_RENDER_SIZE }),
    });
    return { frameUrl, sourceSecond: drawn.sourceSecond, renderSize: drawn.renderSize };
  };
}
