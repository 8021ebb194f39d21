/**
 * Renders a request to a video at the given path. All intermediate files are in a temporary folder, and the video
 * appears at its path only when it is complete.
 */

import { copyFile, link, writeFile } from 'node:fs/promises';
import { dirname, extname, join } from 'node:path';
import { titleCardBackground } from '#ass/ass-colour.ts';
import type { CaptionFontOverride } from '#captions/caption-font-override.ts';
import { buildFinalCaptionExtras } from '#captions/caption-render-options.ts';
import { tryWritingInto } from '#kit/file-facts.ts';
import { runProcess } from '#kit/process/run-process.ts';
import { drawnCard } from '#layers/card/video-card.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import { mp4BoxesCompleteOf } from '#media/mp4-boxes.ts';
import { saveFinishedFile } from '#media/place-file.ts';
import { requireSourceFile } from '#media/source-path.ts';
import type { CaptionRenderOptions, RenderCandidate } from '#shared/render/caption-types.ts';
import { lostFileWarnings } from '#shared/render/lost-files.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { RenderPlan, RenderResult } from '#shared/render/render-types.ts';
import { NARRATION_GONE_MESSAGE } from '#shared/speech.ts';
import { getSpedUpDuration } from '#timing/playback-speed.ts';
import { NO_CUTS_TEXT } from '../cover-rules.ts';
import { computeFaceFramings } from '../cuts/cut-framing.ts';
import type { FilterServices } from '../picture/filter-overlays.ts';
import { prepareLayerVideos } from '../picture/layer-videos.ts';
import { createVideoFilters } from '../picture/video-filter.ts';
import type { CreateShortsRenderPlan, RenderPlanOptions } from '../render-plan.ts';
import { createSourceOptions } from '../source-options.ts';
import { createBodyEncoder, type PersonBlurOptions } from './body-encode.ts';
import { createClipMaker } from './clip-join.ts';
import { aacArgs, GLOBAL_ARGS, PCM_ARGS, type RunFfmpeg } from './encode-args.ts';
import { bodyEffects, encodeSettingsFor, type RenderProfile } from './encode-settings.ts';
import { createFilmSound, type FilmSoundServices } from './film-sound.ts';
import { assembleFilm, needsAssembly } from './final-assembly.ts';
import { planFileText, segmentCounts } from './plan-file.ts';
import { createRenderProgress, type RenderProgress } from './render-progress.ts';
import { encodersAtOnce } from './stretches.ts';

const CUT_OFF_TEXT = '영상 파일이 끝까지 쓰이지 않았어요. 디스크에 자리가 있는지 봐 주세요';
const NO_CUTS_LEFT_TEXT = '남아 있는 유효한 컷이 없습니다. 뺀 줄을 다시 넣거나 컷 구간을 확인해 주세요.';

export interface FileRenderOptions extends RenderPlanOptions, RenderProfile {
  /** Deletes the temporary folder. Runs without a window can keep it for inspection. */
  dropTempDir?: boolean;
  /** No file had the film's path when it was chosen, so none may be replaced. */
  isNew?: boolean;
  onProgress?: (progress: RenderProgress) => void;
  /** How many parts are encoded at the same time. By default as many as the computer can run. */
  encoders?: number;
}

export interface FileRenderServices extends FilterServices, FilmSoundServices {
  personBlurOptions: PersonBlurOptions;
  resolveCaptionFontOverride(payload: RenderPayload): CaptionFontOverride;
  pickAttachedVideo(video: RenderPayload['introVideo']): string | null;
  /** The chosen cover picture, and a function that draws it while this render has its turn. */
  thumbnail: {
    pickedThumbnail(payload: RenderPayload): { kind: 'image' | 'scene' } | null;
    drawThumbnail(payload: RenderPayload): Promise<{ framePath: string }>;
  };
  log(kind: string, message: string): void;
  resolveMediaBinary: ResolveMediaBinary;
  createShortsTempDir(): Promise<string>;
  dropRenderTempDir(dir: string): Promise<unknown>;
  /** Counts the render and waits for its turn. */
  withShortRender<Result>(render: () => Promise<Result>): Promise<Result>;
  createShortsRenderPlan: CreateShortsRenderPlan;
  writeAssSubtitles(
    tempDir: string,
    candidate: Partial<RenderCandidate>,
    durationOverride: number,
    layout: string | undefined,
    options: CaptionRenderOptions,
  ): Promise<string | null>;
}

interface TextOptions {
  payload: RenderPayload;
  plan: RenderPlan;
  placed: Partial<CaptionRenderOptions>;
  font: CaptionFontOverride;
  warnings: Set<string>;
  tempDir: string;
}

interface ChosenParts {
  thumbnail: 'image' | 'scene' | null;
  introVideo: string | null;
  endingVideo: string | null;
}

export type RenderShortPayloadToFile = ReturnType<typeof createFileRender>;

export function createFileRender(services: FileRenderServices) {
  const { probe, resolveMediaBinary } = services;
  const runFfmpeg: RunFfmpeg = (args, options) =>
    runProcess(resolveMediaBinary('ffmpeg'), [...GLOBAL_ARGS, ...args], {
      killSignal: 'SIGKILL',
      ...options,
    });
  const filters = createVideoFilters(services);
  const sourceOptions = createSourceOptions(probe);
  const encodeBody = createBodyEncoder({ ...services, runFfmpeg, filters, sourceOptions });
  const sounds = createFilmSound(services);
  const clips = createClipMaker({ ...services, ...probe, runFfmpeg });

  function chooseParts(payload: RenderPayload, { preview, fastPreview }: FileRenderOptions) {
    const picked = preview || fastPreview ? null : services.thumbnail.pickedThumbnail(payload);
    return {
      thumbnail: picked?.kind ?? null,
      drawThumbnail: picked && (async () => (await services.thumbnail.drawThumbnail(payload)).framePath),
      introVideo: services.pickAttachedVideo(payload.introVideo),
      endingVideo: services.pickAttachedVideo(payload.endingVideo),
    };
  }

  /** Writes the subtitle document, and adds what it lacks to the warnings. */
  function writeTexts({ payload, plan, placed, font, warnings, tempDir }: TextOptions) {
    const captions = buildFinalCaptionExtras(payload, plan, {
      onCaptionWarning: (code) => warnings.add(code),
      fontOverrideExtra: font.extra,
    });
    return services.writeAssSubtitles(tempDir, plan.renderCandidate, plan.durationSeconds, payload.layout, {
      ...captions,
      ...placed,
    });
  }

  async function renderIn(
    openTempDir: () => Promise<string>,
    payload: RenderPayload,
    outputPath: string,
    options: FileRenderOptions,
  ): Promise<RenderResult> {
    // Tells that this film has its turn.
    const progress = createRenderProgress(options.onProgress);
    progress.body(0);
    // Checked first, so that a write error doesn't appear only after minutes of work.
    await tryWritingInto(dirname(outputPath));
    const plan = await services.createShortsRenderPlan(payload, options);
    if (plan.isNarrationGone) throw new Error(NARRATION_GONE_MESSAGE);
    const { segments, titlePayload, renderSize, videoPath } = plan;
    const music = await sounds.chooseMusic(payload);
    if (!videoPath || !(plan.durationSeconds > 0)) {
      throw new Error(payload.candidate?.segments?.length ? NO_CUTS_LEFT_TEXT : NO_CUTS_TEXT);
    }
    await requireSourceFile(videoPath);

    const settings = encodeSettingsFor(payload, options);
    const coverBackground =
      plan.introCoverEnabled && titlePayload
        ? titleCardBackground(titlePayload, payload.canvasBackground)
        : 'black';
    const placed = await sourceOptions.videoPlaceSourceOptions(payload, videoPath);
    const effects = bodyEffects({ payload, plan, frameRate: settings.frameRate, coverBackground, ...placed });

    const tempDir = await openTempDir();
    const narration = await holdNarration(plan.narration, tempDir);
    const font = services.resolveCaptionFontOverride(payload);
    const { musicRemovalWarning, segmentLayoutWarnings } = plan;
    const warnings = new Set(
      [font.warnings, lostFileWarnings(plan), musicRemovalWarning ?? [], segmentLayoutWarnings].flat(),
    );
    const subtitlePath = await writeTexts({ payload, plan, placed, font, warnings, tempDir });

    const { thumbnail, ...parts } = chooseParts(payload, options);
    const preview = options.preview === true;
    const isPreview = preview || options.fastPreview === true;
    for (const code of lostParts(payload, plan, { ...parts, thumbnail }, isPreview)) warnings.add(code);
    const planPath = join(tempDir, preview ? 'preview-plan.json' : 'render-plan.json');
    const bgm = music && { ...music.selection, label: music.track.label };
    const videoCard = drawnCard(payload.videoCard);
    const record = { payload, plan, preview, settings, effects, bgm, videoCard, thumbnail };
    await writeFile(planPath, planFileText(record));

    const film = join(tempDir, 'film.mp4');
    const assembled = needsAssembly(plan, parts);
    const bodyPath = assembled ? join(tempDir, 'body.mov') : film;
    const sourceAspect = payload.rotate ? await probe.placeSourceAspect(videoPath) : null;
    const seconds = await encodeBody({
      payload,
      plan,
      settings,
      effects: { ...effects, layerVideos: await prepareLayerVideos(plan.layers, services, tempDir) },
      subtitlePath,
      warnings,
      progress,
      tempDir,
      bodyPath,
      sound: await sounds.graphOf({ ...plan, narration }, effects, music),
      framings: computeFaceFramings(segments, payload, renderSize, sourceAspect),
      soundArgs: assembled ? PCM_ARGS : aacArgs(settings),
      encoders: options.encoders ?? encodersAtOnce(),
    });
    if (assembled) {
      const body = { path: bodyPath, seconds };
      const { writeAssSubtitles } = services;
      const around = { ...parts, coverBackground, warnings, tempDir, outputPath: film, writeAssSubtitles };
      await assembleFilm(clips, { ...around, payload, plan, profile: options, settings, body });
    }
    if (!(await mp4BoxesCompleteOf(film))) throw new Error(CUT_OFF_TEXT);
    const savedPath = await saveFinishedFile(film, outputPath, options.isNew);
    if (savedPath !== outputPath) warnings.add('film-held');
    progress.finish();

    return {
      outputPath: savedPath,
      ...(warnings.size > 0 && { warnings: [...warnings] }),
      ...countedResult(plan),
      renderPlanPath: options.dropTempDir ? null : planPath,
      renderSize,
      ...settings,
      bgmTrack: music && { id: music.track.id, label: music.track.label },
    };
  }

  return function renderShortPayloadToFile(
    payload: RenderPayload,
    outputPath: string,
    options: FileRenderOptions = {},
  ): Promise<RenderResult> {
    return services.withShortRender(async () => {
      let tempDir: string | null = null;
      const openTempDir = async () => {
        tempDir = await services.createShortsTempDir();
        return tempDir;
      };
      try {
        return await renderIn(openTempDir, payload, outputPath, options);
      } finally {
        if (tempDir && options.dropTempDir) await services.dropRenderTempDir(tempDir);
      }
    });
  };
}

/** Returns a warning for each chosen file that the film has to do without. */
function lostParts(
  payload: RenderPayload,
  plan: RenderPlan,
  { thumbnail, introVideo, endingVideo }: ChosenParts,
  isPreview: boolean,
): string[] {
  const { markPath, placement } = payload.brandOverlay ?? {};
  const lost = {
    'intro-video-unavailable': payload.introVideo && !introVideo,
    'outro-video-unavailable': payload.endingVideo && !endingVideo,
    // Previews have no cover picture, so its absence causes no warning.
    'thumbnail-unavailable': payload.thumbnailImage && thumbnail !== 'image' && !isPreview,
    'brand-mark-unavailable':
      (markPath && placement !== 'off' && !plan.brandOverlay?.markPath) ||
      (payload.ending?.markPath && !plan.endingPayload?.markPath),
  };
  return Object.entries(lost).flatMap(([code, isLost]) => (isLost ? code : []));
}

/** The part of the answer that tells which cuts the film has. */
function countedResult(plan: RenderPlan) {
  const counts = segmentCounts(plan);
  return {
    durationSeconds: getSpedUpDuration(plan.durationSeconds, plan.playbackSpeed),
    segmentsCount: plan.segments.length,
    requestedSegmentsCount: counts.requested,
    removedSegmentsCount: counts.removed,
    renderedSegments: plan.segments.map(({ id, startSeconds, endSeconds, durationSeconds }) => ({
      id,
      startSeconds,
      endSeconds,
      durationSeconds,
    })),
  };
}

/** Keeps a copy of the narration, which is read last. An edit in the meantime may delete the original. */
async function holdNarration(narration: RenderPlan['narration'], dir: string) {
  if (!narration) return null;
  const path = join(dir, `narration${extname(narration.path)}`);
  await link(narration.path, path).catch(() => copyFile(narration.path, path));
  return { ...narration, path };
}
