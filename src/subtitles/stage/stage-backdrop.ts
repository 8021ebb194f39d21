/** The picture under the stage's texts: a still of the clip that carries none itself. */

import type { FrameOptions } from '#render/stills/frame-scene.ts';
import type { FrameResult } from '#render/stills/render-frame.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { FAST_PREVIEW_RENDER_SIZE, FINAL_RENDER_SIZE } from '#shared/limits.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';

/** `sourceSecond` tells what was drawn: outside the cuts that is another moment than the one asked for. */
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
    /** For a stage on which the small picture would look blurred. */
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
