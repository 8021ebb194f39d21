/**
 * Draws and caches one still of a clip, using the same plan, filter graph and subtitle document as the export. It also
 * draws the cards before and after the clip.
 */
import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { titleCardBackground } from '#ass/ass-colour.ts';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import type { CaptionFontOverride } from '#captions/caption-font-override.ts';
import { buildCaptionRenderOptions } from '#captions/caption-render-options.ts';
import { fileSize } from '#kit/file-facts.ts';
import { rename } from '#kit/patient-files.ts';
import { runProcess } from '#kit/process/run-process.ts';
import { frameAssExtras, layersAtMoment } from '#layers/model/layers-at-moment.ts';
import { buildAssFilter } from '#media/ffmpeg/ffmpeg-paths.ts';
import { graphArgs } from '#media/ffmpeg/graph-args.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import { toDrawingColours } from '#media/ffmpeg/picture-colours.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import { requireSourceFile } from '#media/source-path.ts';
import type { JoinedSeconds, SourceSeconds } from '#shared/clocks.ts';
import { FINAL_RENDER_SIZE } from '#shared/limits.ts';
import { decimalText } from '#shared/numbers.ts';
import type { CaptionEvent, CaptionRenderOptions } from '#shared/render/caption-types.ts';
import { lostFileWarnings } from '#shared/render/lost-files.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { FrameScene, RenderPlan, Size } from '#shared/render/render-types.ts';
import { sourceDurationOf } from '#timing/segment-speed.ts';
import { faceFramingAt } from '../cameras/angle-framing.ts';
import { type CutRecording, recordingOf, withSourceSound } from '../cameras/cut-recording.ts';
import { computeFaceFramings } from '../cuts/cut-framing.ts';
import { cutPictureOptions } from '../cuts/cut-picture.ts';
import type { PersonBlurOptions } from '../encode/body-encode.ts';
import { buildCardGraph, endingCardOptions } from '../encode/cards.ts';
import { GLOBAL_ARGS } from '../encode/encode-args.ts';
import type { FileRenderServices } from '../encode/render-file.ts';
import { writeTitleCard } from '../encode/title-card.ts';
import { isCallShown } from '../picture/brand-drawing.ts';
import type { FilterServices } from '../picture/filter-overlays.ts';
import { prepareLayerVideos } from '../picture/layer-videos.ts';
import { createVideoFilters } from '../picture/video-filter.ts';
import type { CreateShortsRenderPlan } from '../render-plan.ts';
import { createSourceOptions } from '../source-options.ts';
import {
  buildFrameCandidate,
  chooseScene,
  type FrameKind,
  type FrameOptions,
  filmCaptions,
  frameGraphFor,
  frameKeyText,
  frameKindOf,
} from './frame-scene.ts';
import { fontsDirFor } from './still-fonts.ts';

const NO_SCENE_TEXT = '실제 프레임을 만들 수 있는 영상 구간이 없습니다. 편집안을 다시 확인해 주세요.';
const NO_FRAME_TEXT = '실제 렌더 프레임을 만들지 못했습니다. 다시 시도해 주세요.';

/** Length of the short video whose first picture is the still. */
const FRAME_SECONDS = 2;
/** Needs a third less time than ffmpeg's default, with smaller files. */
const QUICK_PNG = ['-pred', 'up', '-compression_level', '1'];
/** How many seconds of the source are read for a still. */
const READ_SECONDS = 0.2;
/** Seeks slightly earlier, because rounded times could otherwise miss the wanted picture. */
const SEEK_ROOM_SECONDS = 0.002;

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

/** A still whose content is determined but which may not be drawn yet. */
interface Still {
  payload: RenderPayload;
  options: FrameOptions;
  plan: RenderPlan;
  /** The captions of the whole clip. */
  captions: readonly CaptionEvent[];
  scene: FrameScene;
  kind: FrameKind;
  recording: CutRecording;
  /** Returns the person effect for a picture that is read from this second of the source on. */
  blurAt(second: number): ReturnType<PersonBlurOptions>;
  fontExtra: CaptionRenderOptions;
  warnings: Set<string>;
  cachePath: string;
}

export type FrameRenderer = ReturnType<typeof createFrameRenderer>;

export function createFrameRenderer(services: FrameServices) {
  const { probe, resolveMediaBinary, rendererVersion } = services;
  const sourceOptions = createSourceOptions(probe);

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
      await DRAWINGS[still.kind](still, tempDir, picture);
      const size = await fileSize(picture);
      if (size === 0) throw new Error(NO_FRAME_TEXT);
      // Both paths are on the same drive, so the old picture is replaced at once by the complete new one.
      await rename(picture, still.cachePath);
      return answer(still, size, false);
    } finally {
      await services.dropRenderTempDir(tempDir);
    }
  }

  const DRAWINGS: Record<FrameKind, (still: Still, tempDir: string, picture: string) => Promise<void>> = {
    body: drawBody,

    async ending({ plan, payload, options }, tempDir, picture) {
      const { renderSize, playRes } = plan;
      const card = endingCardOptions(plan.endingPayload!, payload, { renderSize, playRes });
      const fontsDir = services.getRenderFontsDir();
      const { inputs, filterComplex } = await buildCardGraph(tempDir, 'render-frame-ending', card, fontsDir);
      await runFfmpeg([...inputs, '-filter_complex', filterComplex, '-map', '[v]'], options, picture);
    },

    async cover({ plan, payload, options }, tempDir, picture) {
      const { playRes, renderSize } = plan;
      const title = plan.titlePayload!;
      const card = { title, payload, playRes, seconds: FRAME_SECONDS };
      const assPath = await writeTitleCard(services.writeAssSubtitles, tempDir, card);
      const color = titleCardBackground(title, payload.canvasBackground);
      const size = `${renderSize.width}x${renderSize.height}`;
      await runFfmpeg(
        [
          ...['-f', 'lavfi', '-i', `color=c=${color}:s=${size}:d=${FRAME_SECONDS}`],
          ...['-vf', buildAssFilter(assPath, services.getRenderFontsDir())],
        ],
        options,
        picture,
      );
    },
  };

  async function drawBody(settled: Still, tempDir: string, picture: string): Promise<void> {
    const { payload, plan, scene, options, recording, blurAt } = settled;
    const { segment, sourceSecond, relativeSecond } = scene;
    const { videoPath, segments, renderSize } = plan;
    const { path, offset } = recording;
    const place = segments.indexOf(segment);
    const before = segments.slice(0, place).reduce((sum, cut) => sum + cut.durationSeconds, 0);
    const onBody: JoinedSeconds = before + relativeSecond;

    const sourceAspect = payload.rotate ? await probe.placeSourceAspect(videoPath) : null;
    const framings = computeFaceFramings(segments, payload, renderSize, sourceAspect);
    const framing = faceFramingAt(framings[place] ?? null, sourceSecond - segment.startSeconds);

    const layers = plan.layers && layersAtMoment(plan.layers, onBody, FRAME_SECONDS);
    const assPath = options.withoutText ? null : await writeCaptions(settled, tempDir, onBody);
    const wholeDir = services.getRenderFontsDir();
    // Layers may have their own subtitle documents, which need all fonts.
    const fontsDir =
      wholeDir && assPath && !layers?.length ? await fontsDirFor(assPath, wholeDir, tempDir) : wholeDir;
    const filters = createVideoFilters({ ...services, getRenderFontsDir: () => fontsDir });
    const drawing = {
      ...(await cutPictureOptions(sourceOptions, payload, plan, segment, recording, framing)),
      sourceColours: await toDrawingColours(probe.sourceColours(path), join(tempDir, 'source.cube')),
      durationSeconds: FRAME_SECONDS,
      layout: payload.layout,
      brandOverlay: plan.brandOverlay,
      brandCaptionFamily: plan.brandCaptionFamily,
      layers,
      layerVideos: await prepareLayerVideos(layers, services, tempDir),
    };
    const drawFrom = async (second: number) => {
      // The mask must belong to the picture that this seek finds.
      const filter = filters.buildVideoFilter(segment.layout ?? payload.layout, assPath, {
        ...drawing,
        ...(await blurAt(second)),
      });
      const sound = withSourceSound(filter, recording, { videoPath, second: sourceSecond, early: 0 });
      const graph = frameGraphFor(sound.graph, options.format);
      const scriptPath = join(tempDir, 'render-frame-filter.txt');
      const script = await graphArgs(resolveMediaBinary('ffmpeg'), graph.filter, scriptPath);
      await runFfmpeg(
        [
          ...['-ss', decimalText(second), '-i', path, ...sound.input],
          ...['-t', decimalText(READ_SECONDS), ...script, '-map', graph.map],
        ],
        options,
        picture,
      );
    };

    const shown = Math.max(0, sourceSecond + offset);
    // Seeking finds the next picture, although the previous one is still visible at this moment.
    const shownSince = async () => {
      const since = await probe.pictureBefore(path, shown);
      return since === null ? shown : Math.max(0, since - SEEK_ROOM_SECONDS);
    };
    const frameSeconds = await probe.frameSeconds(path);
    const since = frameSeconds ? shown - frameSeconds + SEEK_ROOM_SECONDS : await shownSince();
    await drawFrom(Math.max(0, segment.startSeconds + offset, since));
    // The picture may end long before the sound, so the last one is used.
    if ((await fileSize(picture)) === 0) await drawFrom(await shownSince());
  }

  /** Writes the subtitle document for the moment, without animations. */
  async function writeCaptions(
    { payload, plan, captions, scene, options, fontExtra }: Still,
    tempDir: string,
    onBody: JoinedSeconds,
  ): Promise<string | null> {
    const candidate = buildFrameCandidate(plan, scene, FRAME_SECONDS, options);
    const { layers, titlePayload: title, brandOverlay, playRes, squareRoom, sourceAspect } = plan;
    return services.writeAssSubtitles(
      tempDir,
      candidate,
      FRAME_SECONDS,
      payload.layout,
      buildCaptionRenderOptions(payload, {
        title,
        brandOverlay,
        playRes,
        preserveCaptionCues: true,
        staticFrame: true,
        filmCaptions: captions,
        showsCall: isCallShown(onBody, plan.durationSeconds),
        // The offset was already applied when the moment was chosen.
        captionOffsetSeconds: 0,
        ...(squareRoom && { squareRoom }),
        ...(sourceAspect && { sourceAspectRatio: sourceAspect }),
        ...fontExtra,
        ...(layers && frameAssExtras(layers, onBody)),
        ...(await sourceOptions.videoPlaceSourceOptions(payload, plan.videoPath)),
      }),
    );
  }

  async function runFfmpeg(args: readonly string[], { format }: FrameOptions, picture: string) {
    const quality = format === 'jpg' ? ['-q:v', '3'] : QUICK_PNG;
    await runProcess(resolveMediaBinary('ffmpeg'), [
      ...GLOBAL_ARGS,
      ...args,
      ...['-frames:v', '1', '-update', '1', ...quality, picture],
    ]);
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
