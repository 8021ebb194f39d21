/**
 * Draws and caches one still of a clip, using the same plan, filter graph and subtitle document as the export. It also
 * draws the cards before and after the clip.
 */
import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import type { CaptionFontOverride } from '#captions/caption-font-override.ts';
import { fileSize } from '#kit/file-facts.ts';
import { rename } from '#kit/patient-files.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import { requireSourceFile } from '#media/source-path.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { FINAL_RENDER_SIZE } from '#shared/limits.ts';
import { lostFileWarnings } from '#shared/render/lost-files.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { Size } from '#shared/render/render-types.ts';
import { sourceDurationOf } from '#timing/segment-speed.ts';
import { recordingOf } from '../cameras/cut-recording.ts';
import type { PersonBlurOptions } from '../encode/body-encode.ts';
import type { FileRenderServices } from '../encode/render-file.ts';
import type { FilterServices } from '../picture/filter-overlays.ts';
import type { CreateShortsRenderPlan } from '../render-plan.ts';
import {
  chooseScene,
  type FrameKind,
  type FrameOptions,
  filmCaptions,
  frameKeyText,
  frameKindOf,
} from './frame-scene.ts';
import { createStillDrawings, type Still } from './still-drawings.ts';

const NO_SCENE_TEXT = '실제 프레임을 만들 수 있는 영상 구간이 없습니다. 편집안을 다시 확인해 주세요.';
const NO_FRAME_TEXT = '실제 렌더 프레임을 만들지 못했습니다. 다시 시도해 주세요.';

export interface FrameResult {
  framePath: string;
  frameUrl: string;
  frameFileSize: number;
  /** The moment that was drawn, which may differ from the requested one. */
  sourceSecond: SourceSeconds;
  frameKind: FrameKind;
  cacheHit: boolean;
  /** Set only for a newly drawn picture with warnings. */
  warnings?: string[];
  rendererVersion: string;
  renderSize: Size;
}

export interface FrameServices extends FilterServices {
  personBlurOptions: PersonBlurOptions;
  resolveCaptionFontOverride(payload: RenderPayload): CaptionFontOverride;
  resolveMediaBinary: ResolveMediaBinary;
  probe: MediaProbe;
  createShortsTempDir(): Promise<string>;
  dropRenderTempDir(dir: string): Promise<unknown>;
  getShortsFrameCacheDir(): Promise<string>;
  withHeavyMediaLock<Result>(job: () => Promise<Result>): Promise<Result>;
  createShortsRenderPlan: CreateShortsRenderPlan;
  writeAssSubtitles: FileRenderServices['writeAssSubtitles'];
  rendererVersion: string;
}

export type FrameRenderer = ReturnType<typeof createFrameRenderer>;

export function createFrameRenderer(services: FrameServices) {
  const { probe, rendererVersion } = services;
  const drawings = createStillDrawings(services);

  async function settle(payload: RenderPayload, options: FrameOptions): Promise<Still> {
    const { renderSize = FINAL_RENDER_SIZE, format } = options;
    const plan = await services.createShortsRenderPlan(payload, { renderSize });
    const override = services.resolveCaptionFontOverride(payload);
    const captions = filmCaptions(plan, payload, override.extra);
    const scene = plan.videoPath
      ? chooseScene({ ...plan, captions }, options, payload.captionOffsetSeconds)
      : null;
    if (!scene) throw new Error(NO_SCENE_TEXT);
    const source = await requireSourceFile(plan.videoPath);

    const kind = frameKindOf(plan, options);
    const warnings = new Set([...override.warnings, ...lostFileWarnings(plan)]);
    const { segment } = scene;
    const cache = new Map<string, unknown>();
    const { startSeconds } = segment;
    const recording = await recordingOf(segment, plan.videoPath, probe);
    const blurAt: Still['blurAt'] = (at) =>
      services.personBlurOptions(payload, segment, {
        angle: recording.isAngle ? recording.path : null,
        at,
        coverStart: startSeconds,
        coverEnd: startSeconds + sourceDurationOf(segment),
        cache,
        warn: (code) => warnings.add(code),
      });
    const blur = await blurAt(scene.sourceSecond);

    const key = frameKeyText({
      rendererVersion,
      frameKind: kind,
      options,
      scene,
      payload,
      plan,
      sourceFingerprint: {
        path: plan.videoPath,
        size: source.size,
        mtimeMs: source.mtimeMs,
      },
      personMask: blur.personBlur?.mask.path ?? null,
    });
    const name = `${createHash('sha256').update(key).digest('hex')}.${format === 'jpg' ? 'jpg' : 'png'}`;
    const cachePath = join(await services.getShortsFrameCacheDir(), name);
    return {
      payload,
      options,
      plan,
      captions,
      scene,
      kind,
      recording,
      blurAt: blur.personBlur ? blurAt : async () => blur,
      fontExtra: override.extra,
      warnings,
      cachePath,
    };
  }

  const answer = (still: Still, frameFileSize: number, cacheHit: boolean): FrameResult => ({
    framePath: still.cachePath,
    frameUrl: createMediaProtocolUrl(still.cachePath),
    frameFileSize,
    sourceSecond: still.scene.sourceSecond,
    frameKind: still.kind,
    cacheHit,
    ...(!cacheHit && still.warnings.size > 0 && { warnings: [...still.warnings] }),
    rendererVersion,
    renderSize: still.plan.renderSize,
  });

  async function kept(still: Still): Promise<FrameResult | null> {
    const size = still.payload.bypassFrameCache === true ? 0 : await fileSize(still.cachePath);
    return size > 0 ? answer(still, size, true) : null;
  }

  async function draw(still: Still): Promise<FrameResult> {
    const tempDir = await services.createShortsTempDir();
    try {
      const picture = join(tempDir, still.options.format === 'jpg' ? 'render-frame.jpg' : 'render-frame.png');
      await drawings[still.kind](still, tempDir, picture);
      const size = await fileSize(picture);
      if (size === 0) throw new Error(NO_FRAME_TEXT);
      // Both paths are on the same drive, so the old picture is replaced at once by the complete new one.
      await rename(picture, still.cachePath);
      return answer(still, size, false);
    } finally {
      await services.dropRenderTempDir(tempDir);
    }
  }

  return {
    /** Returns a cached picture immediately. Drawing a new one waits for its turn among exports and stills. */
    async renderShortPayloadToFrame(
      payload: RenderPayload,
      options: FrameOptions = {},
    ): Promise<FrameResult> {
      const still = await settle(payload, options);
      return (
        (await kept(still)) ??
        // An earlier request may have drawn the same picture while this one was waiting.
        services.withHeavyMediaLock(async () => (await kept(still)) ?? draw(still))
      );
    },

    /** Draws without waiting for other heavy work, for exports that have already waited. */
    async renderShortPayloadToFrameUnlocked(
      payload: RenderPayload,
      options: FrameOptions = {},
    ): Promise<FrameResult> {
      const still = await settle(payload, options);
      return (await kept(still)) ?? draw(still);
    },
  };
}
