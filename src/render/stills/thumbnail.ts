/**
 * A clip's cover picture: the user's own picture, a chosen scene, or the clip's beginning. Editor and export share the
 * choice and the drawn picture.
 */
import { createHash, randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { geometryFor } from '#geometry/render-geometry.ts';
import { replaceThrough } from '#kit/atomic-file.ts';
import { fileSize } from '#kit/file-facts.ts';
import { runProcess } from '#kit/process/run-process.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import { saveFinishedFile } from '#media/place-file.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { errorFailCode } from '#shared/fail-codes.ts';
import { sanitizeFileName } from '#shared/file-name.ts';
import { FINAL_RENDER_SIZE } from '#shared/limits.ts';
import { finiteNumber } from '#shared/numbers.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { GLOBAL_ARGS } from '../encode/encode-args.ts';
import { drawnTitle } from '../title-payload.ts';
import type { FrameOptions } from './frame-scene.ts';
import type { FrameRenderer, FrameResult } from './render-frame.ts';

const NO_PICTURE_TEXT = '썸네일 그림을 만들지 못했습니다. 다른 그림을 골라 주세요.';

export type ThumbnailFrame = Pick<
  FrameResult,
  'framePath' | 'frameUrl' | 'frameFileSize' | 'cacheHit' | 'renderSize'
> & { frameKind: 'image' };

type ThumbnailPick = { kind: 'image'; imagePath: string } | { kind: 'scene'; at: SourceSeconds };

export type ThumbnailExport =
  | {
      ok: true;
      outputPath: string;
      frameKind: (FrameResult | ThumbnailFrame)['frameKind'];
      sourceSecond?: number;
    }
  | { ok: false; canceled: true };

interface ThumbnailServices extends FrameRenderer {
  resolveMediaBinary: ResolveMediaBinary;
  getShortsFrameCacheDir(): Promise<string>;
  isLibraryFile(path: string): boolean;
  /** Lets the user choose where to save a picture, with this suggested name. */
  askPicturePath(name: string): Promise<string | null>;
  rememberMade(path: string): Promise<unknown>;
}

export type Thumbnails = ReturnType<typeof createThumbnails>;

export function createThumbnails(services: ThumbnailServices) {
  function pickedThumbnail({ thumbnailImage, thumbnailAt }: RenderPayload): ThumbnailPick | null {
    const isUsable =
      typeof thumbnailImage === 'string' &&
      thumbnailImage !== '' &&
      services.isLibraryFile(thumbnailImage) &&
      existsSync(thumbnailImage);
    if (isUsable) return { kind: 'image', imagePath: thumbnailImage };
    const at = finiteNumber(thumbnailAt);
    return at !== null && at >= 0 ? { kind: 'scene', at } : null;
  }

  async function renderThumbnailImageFrame(
    imagePath: string,
    { aspect, renderQuality }: RenderPayload,
  ): Promise<ThumbnailFrame> {
    const { renderSize } = geometryFor(aspect, { full: renderQuality !== 'hd' });
    const { size, mtimeMs } = await stat(imagePath);
    const key = JSON.stringify({ kind: 'thumbnail-image', imagePath, size, mtimeMs, renderSize });
    const dir = await services.getShortsFrameCacheDir();
    const framePath = join(dir, `${createHash('sha256').update(key).digest('hex')}.png`);
    const cacheHit = (await fileSize(framePath)) > 0;
    if (!cacheHit) await drawPicture(imagePath, renderSize, framePath);
    return {
      framePath,
      frameUrl: createMediaProtocolUrl(framePath),
      frameFileSize: await fileSize(framePath),
      frameKind: 'image',
      cacheHit,
      renderSize,
    };
  }

  /** The file gets its final name only when it is complete, because cached pictures aren't checked again. */
  async function drawPicture(
    imagePath: string,
    { width, height }: FrameResult['renderSize'],
    framePath: string,
  ): Promise<void> {
    const partial = join(dirname(framePath), `${randomUUID()}.part.png`);
    const cover = `scale=${width}:${height}:force_original_aspect_ratio=increase,crop=${width}:${height}`;
    await replaceThrough(framePath, partial, async () => {
      const drawn = await runProcess(services.resolveMediaBinary('ffmpeg'), [
        ...[...GLOBAL_ARGS, '-i', imagePath, '-vf', cover],
        ...['-frames:v', '1', '-update', '1', partial],
      ]).catch((error: unknown) => {
        if (errorFailCode(error) !== 'failed') throw error;
        // ffmpeg's error message for a damaged picture wouldn't help the user.
        return null;
      });
      if (!drawn || (await fileSize(partial)) === 0) throw new Error(NO_PICTURE_TEXT);
    });
  }

  async function drawWith(
    render: FrameRenderer['renderShortPayloadToFrame'],
    payload: RenderPayload,
  ): Promise<FrameResult | ThumbnailFrame> {
    const picked = pickedThumbnail(payload);
    if (picked?.kind === 'image') return renderThumbnailImageFrame(picked.imagePath, payload);
    const options: FrameOptions = picked
      ? { frameKind: 'body', atSourceSecond: picked.at, noFallbackText: true }
      : drawnTitle(payload.title, payload.rotate)
        ? { frameKind: 'cover' }
        : { frameKind: 'body', frameSecond: 'segment-start' };
    return render(payload, { renderSize: FINAL_RENDER_SIZE, ...options });
  }

  const renderShortsThumbnailFrame = (payload: RenderPayload) =>
    drawWith(services.renderShortPayloadToFrame, payload);

  return {
    pickedThumbnail,
    renderShortsThumbnailFrame,
    /** Draws without waiting for other heavy work, for exports that have already waited. */
    drawThumbnail: (payload: RenderPayload) => drawWith(services.renderShortPayloadToFrameUnlocked, payload),

    /** Saves the cover picture as PNG. Only runs without a window may specify the path; the page can't. */
    async exportShortsThumbnail(
      payload: RenderPayload,
      trustedOutputPath?: string,
    ): Promise<ThumbnailExport> {
      const title = drawnTitle(payload.title, payload.rotate);
      const frame = await renderShortsThumbnailFrame(payload);
      const name = `${sanitizeFileName(title?.line1 || payload.candidate?.title || 'thumbnail')} 썸네일.png`;
      const chosen = trustedOutputPath || (await services.askPicturePath(name));
      if (!chosen) return { ok: false, canceled: true };
      const wanted = chosen.toLowerCase().endsWith('.png') ? chosen : `${chosen}.png`;
      await mkdir(dirname(wanted), { recursive: true });
      const outputPath = await saveFinishedFile(frame.framePath, wanted);
      await services.rememberMade(outputPath);
      return {
        ok: true,
        outputPath,
        frameKind: frame.frameKind,
        ...('sourceSecond' in frame && { sourceSecond: frame.sourceSecond }),
      };
    },
  };
}
