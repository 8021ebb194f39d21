import { pushToAsker } from '#bridge/push.ts';
import type { RequestFrame } from '#bridge/request-frame.ts';
import { saveFinishedFile } from '#media/place-file.ts';
import { sanitizeFileName } from '#shared/file-name.ts';
import { FAST_PREVIEW_RENDER_SIZE, FINAL_RENDER_SIZE } from '#shared/limits.ts';
import { finiteNumber } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import { readPayload, readPayloadIn } from '#shared/render/read-payload.ts';
import { lookAtSceneOptions } from './stills/frame-scene.ts';
import { createPreviews, type PreviewServices } from './stills/previews.ts';
import type { FrameRenderer } from './stills/render-frame.ts';
import type { Thumbnails } from './stills/thumbnail.ts';

interface RenderChannelServices extends PreviewServices {
  productName: string;
  frames: FrameRenderer;
  thumbnails: Thumbnails;
  /** Lets the user choose where to save a cover picture, with this suggested name. */
  askCoverPath(name: string): Promise<string | null>;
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

  handle('qx:shorts:export-thumbnail', (_event, request) =>
    thumbnails.exportShortsThumbnail(readPayloadIn(request)),
  );

  handle('qx:shorts:save-cover-image', async (_event, request) => {
    const cover = readPayload(request);
    const { title: line1 = services.productName, hook: line2 } = cover.candidate ?? {};
    const title = cover.title ?? { mode: 'intro' as const, line1, line2 };
    const name = `${sanitizeFileName(title.line1 || title.line2 || line1)} 표지.png`;
    const wanted = await services.askCoverPath(name);
    if (!wanted) return { canceled: true };
    const options = { renderSize: FINAL_RENDER_SIZE, frameKind: 'cover' } as const;
    const { framePath } = await frames.renderShortPayloadToFrame(
      { ...cover, title, renderQuality: undefined },
      options,
    );
    const outputPath = await saveFinishedFile(framePath, wanted);
    await services.rememberMade(outputPath);
    return { canceled: false, outputPath };
  });
}
