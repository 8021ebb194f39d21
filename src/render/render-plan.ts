import { resolveCaptionFontConfig } from '#ass/ass-text.ts';
import type { NarrationFiles } from '#audio/narration/narration-files.ts';
import { placeSfxCues } from '#audio/sfx-mix.ts';
import type { SoundMeasures } from '#audio/sound-measures.ts';
import { adjustSegmentBoundariesWithPrecision } from '#captions/align/precision-rules.ts';
import type { CaptionFontOverride } from '#captions/caption-font-override.ts';
import { buildRenderCandidate, getSegmentsDuration } from '#captions/segment-captions.ts';
import {
  type BackgroundChecks,
  type CheckedBackground,
  checkBackground,
  croppedAspect,
  geometryFor,
  normalizeSegmentLayout,
  rotatedAspect,
  squareRoomOn,
} from '#geometry/render-geometry.ts';
import { drawableLayers } from '#layers/model/layer-model.ts';
import { remapLayerTimes } from '#layers/model/layer-times.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import type { CanDrawLayerFile } from '#media/layer-files.ts';
import { FAST_PREVIEW_RENDER_SIZE, FINAL_RENDER_SIZE } from '#shared/limits.ts';
import type { Layout, Narration } from '#shared/project/project-types.ts';
import type { PayloadCandidate, RenderPayload } from '#shared/render/render-payload.ts';

import type { PlanSegment, RenderPlan, Size } from '#shared/render/render-types.ts';

import { secondsAfterLastWord } from '#timing/last-words.ts';
import { getSpedUpDuration } from '#timing/playback-speed.ts';
import { applySegmentRates } from '#timing/segment-speed.ts';
import { resolveIntroCover } from './cover-rules.ts';
import { type CutOptions, getCandidateSegments, limitSegmentsForPreview } from './cuts/render-cuts.ts';
import { dedupeRenderSegments } from './cuts/render-segment-dedupe.ts';
import { withTransitionSounds } from './cuts/transition-sounds.ts';
import { drawnBrand } from './picture/brand-row.ts';
import { drawnEnding } from './title-payload.ts';

export interface RenderPlanServices {
  sourceMediaInfo: MediaProbe['sourceMediaInfo'];
  placeSourceAspect: MediaProbe['placeSourceAspect'];
  ensureSilenceMap: SoundMeasures['ensureSilenceMap'];
  angleFile: CutOptions['angleFile'];
  /** Copies of a source without music or with quieter music. They are only looked up here, not created. */
  plates: {
    findVoiceOnlyFor(videoPath: string): Promise<string | null>;
    findMusicLevelFor(videoPath: string, level: unknown): Promise<string | null>;
  };
  narration: Pick<NarrationFiles, 'ensureNarrationFile' | 'isNarrationPathAllowed'>;
  backgrounds: BackgroundChecks;
  isBrandMarkPathAllowed(path: string): boolean;
  isAllowedLayerPath(path: string): boolean;
  canDrawLayerFile: CanDrawLayerFile;
  resolveCaptionFontOverride(payload: RenderPayload): CaptionFontOverride;
}

export interface RenderPlanOptions {
  preview?: boolean;
  /** Seconds of the source. Used only for previews. */
  maxBodySeconds?: number;
  renderSize?: Size;
}

export type CreateShortsRenderPlan = (
  payload: RenderPayload,
  options?: RenderPlanOptions,
) => Promise<RenderPlan>;

/**
 * Returns the aspect ratio of the tallest picture among the clip's cameras, because title and captions have one
 * position and must avoid all of them. Crop and rotation apply only to the source.
 */
async function highestShown(
  cuts: readonly PlanSegment[],
  { sourceCrop, rotate }: RenderPayload,
  videoPath: string,
  aspectOf: RenderPlanServices['placeSourceAspect'],
): Promise<number | null | undefined> {
  const cameras = new Set(cuts.map(({ angle }) => angle?.path));
  const aspects = await Promise.all(
    [...cameras].map(async (path) =>
      path ? aspectOf(path) : rotatedAspect(croppedAspect(await aspectOf(videoPath), sourceCrop), rotate),
    ),
  );
  return aspects.reduce(
    (highest, aspect) => (!highest || (aspect && aspect < highest) ? aspect : highest),
    null,
  );
}

/**
 * Creates the plan of a clip's export. Export, stills, stage, captions and estimates use the same plan for the same
 * payload. Invalid values and missing files are left out.
 */
export function createRenderPlanner(services: RenderPlanServices): CreateShortsRenderPlan {
  return async function createShortsRenderPlan(payload, options = {}) {
    const { videoPath, musicRemovalWarning } = await chooseSource(payload, services.plates);
    const { candidate = {}, silenceTrimMode = 'off' } = payload;
    const sourceMediaInfo = await services.sourceMediaInfo(videoPath);
    const mediaDurationSeconds = sourceMediaInfo?.durationSeconds ?? null;
    const measuredSilenceMap = await services.ensureSilenceMap(videoPath, mediaDurationSeconds);
    const silenceMap = silenceTrimMode === 'off' ? [] : measuredSilenceMap;

    const cuts = getCandidateSegments(candidate, {
      mediaDurationSeconds,
      trimMode: silenceTrimMode,
      silenceMap,
      clipMirror: payload.mirror,
      angleFile: services.angleFile,
      angleSeconds: await angleLengths(candidate, services),
    });
    const { preview, maxBodySeconds = 0 } = options;
    const limited = preview === true && Number.isFinite(maxBodySeconds) && maxBodySeconds > 0;
    const requestedSegments = limited ? limitSegmentsForPreview(cuts, maxBodySeconds) : cuts;

    const isMarkReadable = await readableMarks(payload, services);
    const brandOverlay = drawnBrand(payload.brandOverlay, isMarkReadable);
    const narration = await checkNarration(payload.narration, services.narration);
    const background = await readableBackground(payload.backgroundImage, services);
    const drawable = await readableLayers(payload.layers, services);

    const { precisionWords: words = [] } = payload;
    const unique = dedupeRenderSegments(requestedSegments);
    const { segments: precise, changes } = adjustSegmentBoundariesWithPrecision(unique, words);
    const { allowed, segmentLayoutWarnings } = checkLayouts(precise, payload.layout);
    const { speed: playbackSpeed = 1 } = payload;
    const segments = applySegmentRates(allowed, playbackSpeed);
    const durationSeconds = getSegmentsDuration(segments);
    const sourceAspect = await highestShown(segments, payload, videoPath, services.placeSourceAspect);

    const { segments: sentCuts = [] } = candidate;
    const layers = remapLayerTimes(drawable.layers, sentCuts, segments, playbackSpeed).filter(
      ({ from, to }) => to > from,
    );
    const { titlePayload, introCoverEnabled } = resolveIntroCover(payload);
    const { aspect, renderSize, playRes } = chooseSizes(payload, options.renderSize);

    return {
      videoPath,
      candidate,
      sourceMediaInfo,
      ...(sourceAspect && { sourceAspect }),
      silenceTrimMode,
      requestedSegments,
      segments,
      durationSeconds,
      renderCandidate: buildRenderCandidate(candidate, segments, measuredSilenceMap, {
        withSourceTimes: words.length > 0,
      }),
      titlePayload,
      endingPayload: drawnEnding(payload.ending, isMarkReadable),
      introCoverEnabled,
      fadeOutEnabled: payload.effects?.fadeOut !== false,
      endRestSeconds: secondsAfterLastWord(segments, measuredSilenceMap),
      voiceEnhancement: payload.audio?.voiceEnhancement ?? 'standard',
      playbackSpeed,
      silenceMap,
      measuredSilenceMap,
      precisionCutAdjustments: changes,
      brandOverlay,
      // Measured with the captions' font, so that logo and name are centred in the same way.
      ...(brandOverlay?.brandName && { brandCaptionFamily: captionFamily(payload, services) }),
      ...narration,
      backgroundImage: background.backgroundImage,
      backgroundWarning: background.warning,
      angleWarning: hasLostCamera(candidate, services) ? 'angle-unavailable' : null,
      musicRemovalWarning,
      segmentLayoutWarnings,
      layers: layers.length > 0 ? layers : null,
      layerWarnings: drawable.warnings,
      renderSize,
      aspect,
      playRes,
      squareRoom: squareRoomOn({
        width: playRes.x,
        height: playRes.y,
        title: titlePayload,
        layout: payload.layout,
        videoCard: payload.videoCard,
      }),
      sfx: placeSfxCues(
        withTransitionSounds(payload.sfx, segments),
        segments,
        playbackSpeed,
        getSpedUpDuration(durationSeconds, playbackSpeed),
      ),
    };
  };
}

async function angleLengths(
  { segments = [] }: NonNullable<RenderPayload['candidate']>,
  { angleFile, sourceMediaInfo }: RenderPlanServices,
): Promise<Map<string, number>> {
  const files = segments.flatMap(({ angle }) => (angle && angleFile(angle)) ?? []);
  const paths = [...new Set(files.map(({ path }) => path))];
  const lengths = await Promise.all(
    paths.map(async (path) => (await sourceMediaInfo(path))?.durationSeconds),
  );
  return new Map(paths.map((path, index) => [path, lengths[index] ?? 0]));
}

/** Returns the source or its copy without music, which has the same picture and replaces the source everywhere. */
async function chooseSource(
  payload: RenderPayload,
  plates: RenderPlanServices['plates'],
): Promise<Pick<RenderPlan, 'videoPath' | 'musicRemovalWarning'>> {
  const { videoPath: source = '', removeMusic, musicLevel } = payload;
  if (!removeMusic && !musicLevel) return { videoPath: source, musicRemovalWarning: null };
  const plate = source
    ? await (removeMusic ? plates.findVoiceOnlyFor(source) : plates.findMusicLevelFor(source, musicLevel))
    : null;
  return { videoPath: plate ?? source, musicRemovalWarning: plate ? null : 'music-removal-missing' };
}

async function checkNarration(
  narration: Narration | undefined,
  { ensureNarrationFile, isNarrationPathAllowed }: RenderPlanServices['narration'],
): Promise<Pick<RenderPlan, 'narration' | 'isNarrationGone'>> {
  const isNarrationGone = narration ? (await ensureNarrationFile(narration.path)) === 'gone' : false;
  const isReadable = narration && !isNarrationGone && isNarrationPathAllowed(narration.path);
  return { narration: isReadable ? narration : null, isNarrationGone };
}

/** Returns a test for the clip's logos. One that is missing or damaged would stop the film. */
async function readableMarks(
  { brandOverlay, ending }: RenderPayload,
  { isBrandMarkPathAllowed, canDrawLayerFile }: RenderPlanServices,
): Promise<(path: string) => boolean> {
  const readable = new Set<string>();
  for (const path of [brandOverlay?.markPath, ending?.markPath]) {
    const isReadable =
      path && isBrandMarkPathAllowed(path) && (await canDrawLayerFile({ kind: 'image', path }));
    if (isReadable) readable.add(path);
  }
  return (path) => readable.has(path);
}

async function readableBackground(
  image: RenderPayload['backgroundImage'],
  { backgrounds, canDrawLayerFile }: RenderPlanServices,
): Promise<CheckedBackground> {
  const checked = checkBackground(image, backgrounds);
  const { path } = checked.backgroundImage ?? {};
  if (!path || (await canDrawLayerFile({ kind: 'image', path }))) return checked;
  return { backgroundImage: null, warning: 'background-unavailable' };
}

/** Whether the file of a second camera is missing, so that the source is shown in its place. */
const hasLostCamera = (
  { segments = [] }: PayloadCandidate,
  { angleFile }: Pick<RenderPlanServices, 'angleFile'>,
) => segments.some(({ angle }) => angle && !angleFile(angle));

/** Leaves out layers whose files are missing or damaged. */
async function readableLayers(
  sent: RenderPayload['layers'],
  { isAllowedLayerPath, canDrawLayerFile }: RenderPlanServices,
) {
  const { layers, warnings } = drawableLayers(sent, { isAllowed: isAllowedLayerPath });
  const readable = await Promise.all(layers.map((layer) => !('path' in layer) || canDrawLayerFile(layer)));
  if (readable.every(Boolean)) return { layers, warnings };
  return {
    layers: layers.filter((_, index) => readable[index]),
    warnings: [...new Set([...warnings, 'layer-unavailable'])],
  };
}

/** Removes layouts from cuts that can't have them in this clip. */
function checkLayouts(segments: PlanSegment[], clipLayout: Layout | undefined) {
  const warnings = new Set<string>();
  const allowed = segments.map((segment) => {
    const { warning } = normalizeSegmentLayout(clipLayout, segment.layout);
    if (!warning) return segment;
    warnings.add(warning);
    const { layout: _refused, ...rest } = segment;
    return rest;
  });
  return { allowed, segmentLayoutWarnings: [...warnings] };
}

function captionFamily(payload: RenderPayload, services: RenderPlanServices): string {
  const { extra } = services.resolveCaptionFontOverride(payload);
  return resolveCaptionFontConfig({ ...payload, ...extra }).family;
}

function chooseSizes(payload: RenderPayload, wanted: Size | undefined) {
  const preview =
    wanted?.width === FAST_PREVIEW_RENDER_SIZE.width && wanted.height === FAST_PREVIEW_RENDER_SIZE.height;
  const full = payload.renderQuality !== 'hd' && !preview;
  const geometry = geometryFor(payload.aspect, { preview, full });
  if (geometry.aspect !== '9:16' || full) return geometry;
  return { ...geometry, renderSize: { ...(wanted ?? FINAL_RENDER_SIZE) } };
}
