import { pushToAsker } from '#bridge/push.ts';
import type { RequestFrame } from '#bridge/request-frame.ts';
import { sanitizeFileName } from '#media/export-name.ts';
import type { Win } from '#platform/types.ts';
import { FAST_PREVIEW_RENDER_SIZE, FINAL_RENDER_SIZE } from '#shared/limits.ts';
import { finiteNumber } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import { readPayload, readPayloadIn } from '#shared/render/read-payload.ts';
import { type CoverImageServices, coverLines, drawCoverImage } from './stills/cover-image.ts';
import { lookAtSceneOptions } from './stills/frame-scene.ts';
import { createPreviews, type PreviewServices } from './stills/previews.ts';
import type { FrameRenderer } from './stills/render-frame.ts';
import type { Thumbnails } from './stills/thumbnail.ts';

interface RenderChannelServices extends PreviewServices, CoverImageServices {
  frames: FrameRenderer;
  thumbnails: Thumbnails;
  /** Lets the user choose where to save a cover picture, with this suggested name. */
  askCoverPath(window: Win | undefined, name: string): Promise<string | null>;
  rememberMade(path: string): Promise<unknown>;
}

export function registerRenderChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  services: RenderChannelServices,
): void {
  const { frames, thumbnails } = services;
  const { renderPreview, renderSampleImage } = createPreviews(services);

  handle('qx:shorts:render-preview', (event, payload) =>
    renderPreview(readPayload(payload), (progress) =>
      pushToAsker(event, 'qx:shorts:render-progress', { ...progress, index: 0, count: 1 }),
    ),
  );
  handle('qx:shorts:render-sample-image', (_event, payload) => renderSampleImage(readPayload(payload)));

  handle('qx:shorts:render-frame', (_event, request) => {
    const payload = readPayload(request);
    const { frameKind, atSourceSecond } = asRecord(request) ?? {};
    if (frameKind === 'thumbnail') return thumbnails.renderShortsThumbnailFrame(payload);
    if (frameKind !== 'look' && frameKind !== 'photo') {
      return frames.renderShortPayloadToFrame(payload, { renderSize: FINAL_RENDER_SIZE, frameKind });
    }
    const second = finiteNumber(atSourceSecond);
    if (second === null || second < 0) {
      const small = { renderSize: FAST_PREVIEW_RENDER_SIZE, format: 'jpg' } as const;
      return frames.renderShortPayloadToFrame(payload, small);
    }
    return frames.renderShortPayloadToFrame(payload, {
      ...lookAtSceneOptions(second),
      captionOrBack: frameKind === 'look',
    });
  });

  handle('qx:shorts:export-thumbnail', (event, request) =>
    thumbnails.exportShortsThumbnail(readPayloadIn(request), { owner: event.window }),
  );

  handle('qx:shorts:save-cover-image', async (event, request) => {
    const cover = readPayload(request);
    const { line1 } = coverLines(cover, services.productName);
    const outputPath = await services.askCoverPath(event.window, `${sanitizeFileName(line1)}.png`);
    if (!outputPath) return { canceled: true };
    await drawCoverImage(cover, outputPath, services);
    await services.rememberMade(outputPath);
    return { canceled: false, outputPath };
  });
}
