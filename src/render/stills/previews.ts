/**
 * Short and small previews that aren't saved: a clip for the editor's player, and the picture at the start of a sample.
 */
import { join } from 'node:path';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { fileSize } from '#kit/file-facts.ts';
import { runProcess } from '#kit/process/run-process.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import { FAST_PREVIEW_RENDER_SIZE, FINAL_RENDER_SIZE, PREVIEW_MAX_BODY_SECONDS } from '#shared/limits.ts';
import { clamp, decimalText } from '#shared/numbers.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { TempFolders } from '#shell/stores/temp-folders.ts';
import { GLOBAL_ARGS } from '../encode/encode-args.ts';
import type { FileRenderOptions, RenderShortPayloadToFile } from '../encode/render-file.ts';
import type { PreviewAnswer, SampleImageAnswer } from '../requests.ts';

const NO_PREVIEW_TEXT = '빠른 미리보기 파일을 만들지 못했습니다. 다시 시도해 주세요.';
const NO_SAMPLE_TEXT = '샘플 캡처를 만들지 못했습니다. 다시 시도해 주세요.';
const NO_SAMPLE_FRAME_TEXT = '샘플 캡처 파일을 만들지 못했습니다. 다시 시도해 주세요.';

const SAMPLE_BODY_SECONDS = 6;

/** Settings of the editor's preview, which runs without a window also use for comparisons. */
export const QUICK_PREVIEW = {
  preview: true,
  fastPreview: true,
  renderSize: FAST_PREVIEW_RENDER_SIZE,
  maxBodySeconds: PREVIEW_MAX_BODY_SECONDS,
} satisfies FileRenderOptions;

export interface PreviewServices {
  renderShortPayloadToFile: RenderShortPayloadToFile;
  inWorkFolder: TempFolders['inWorkFolder'];
  resolveMediaBinary: ResolveMediaBinary;
  /** In automated checks, previews are saved here for comparison with earlier ones. */
  smokeOutputDir: string | null;
}

export function createPreviews(services: PreviewServices) {
  const { renderShortPayloadToFile, inWorkFolder, resolveMediaBinary, smokeOutputDir } = services;

  async function previewIn(
    tempDir: string,
    payload: RenderPayload,
    onProgress: FileRenderOptions['onProgress'],
  ): Promise<PreviewAnswer> {
    const { previewMode = 'quick' } = payload;
    const legacy = smokeOutputDir !== null && payload.previewProfile === 'legacy';
    const previewPath = join(tempDir, 'preview.mp4');
    const made = await renderShortPayloadToFile(payload, previewPath, {
      ...QUICK_PREVIEW,
      ...(legacy && { fastPreview: false, renderSize: FINAL_RENDER_SIZE }),
      ...(previewMode !== 'quick' && { maxBodySeconds: undefined }),
      dropTempDir: true,
      onProgress,
    });
    const previewFileSize = await fileSize(previewPath);
    if (previewFileSize === 0) throw new Error(NO_PREVIEW_TEXT);
    return {
      previewPath,
      previewUrl: createMediaProtocolUrl(previewPath),
      previewFileSize,
      previewMode,
      previewProfile: legacy ? 'legacy' : 'fast',
      durationSeconds: made.durationSeconds,
      segmentsCount: made.segmentsCount,
      renderPlanPath: made.renderPlanPath,
      renderSize: made.renderSize,
      frameRate: made.frameRate,
      videoPreset: made.videoPreset,
      videoCrf: made.videoCrf,
      audioBitrate: made.audioBitrate,
      ...(made.warnings && { warnings: made.warnings }),
    };
  }

  /** Takes a picture from the first seconds of a video, after the title card if there is one. */
  async function sampleImageIn(tempDir: string, payload: RenderPayload): Promise<SampleImageAnswer> {
    const clipPath = join(tempDir, 'sample-source.mp4');
    const samplePath = join(tempDir, 'sample-frame.png');
    const made = await renderShortPayloadToFile(payload, clipPath, {
      dropTempDir: true,
      preview: true,
      renderSize: FINAL_RENDER_SIZE,
      maxBodySeconds: SAMPLE_BODY_SECONDS,
    });
    if ((await fileSize(clipPath)) === 0) throw new Error(NO_SAMPLE_TEXT);

    const length = Math.max(0.5, made.durationSeconds || 0);
    const sampleSecond = clamp(length - 0.15, 0.2, payload.introCover === true ? 0.7 : 1.2);
    await runProcess(resolveMediaBinary('ffmpeg'), [
      ...[...GLOBAL_ARGS, '-ss', decimalText(sampleSecond), '-i', clipPath],
      ...['-frames:v', '1', '-update', '1', samplePath],
    ]);
    const sampleFileSize = await fileSize(samplePath);
    if (sampleFileSize === 0) throw new Error(NO_SAMPLE_FRAME_TEXT);
    return {
      samplePath,
      sampleUrl: createMediaProtocolUrl(samplePath),
      sampleFileSize,
      sampleSecond,
      durationSeconds: made.durationSeconds,
      segmentsCount: made.segmentsCount,
      renderPlanPath: made.renderPlanPath,
    };
  }

  return {
    renderPreview: (payload: RenderPayload, onProgress: FileRenderOptions['onProgress']) =>
      inWorkFolder((tempDir) => previewIn(tempDir, payload, onProgress)),
    renderSampleImage: (payload: RenderPayload) => inWorkFolder((tempDir) => sampleImageIn(tempDir, payload)),
  };
}
