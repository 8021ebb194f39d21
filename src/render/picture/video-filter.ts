/**
 * Builds the filter graph for every picture: exports, cuts, stills and the editor's background. It reads the source
 * from input 0 and outputs `[v]`. Unused features add nothing.
 */

import { getCanvasBackgroundColor, isLightCanvasBackground } from '#ass/ass-colour.ts';
import { bodyFadeOut } from '#audio/audio-graph.ts';
import {
  beginAt,
  buildBackgroundImageBase,
  buildBlurBackgroundBase,
  buildDualFrameChain,
  buildSourceCropFilter,
  fillTo,
  getFilledBox,
  getPadForegroundGeometry,
  isFillLayout,
  isPadLayout,
  mirrorFilter,
  pickFillFraming,
  pickFrontFraming,
  rotatedAspect,
  rotateFilter,
  sourceCropFilter,
} from '#geometry/render-geometry.ts';
import { buildPlacedChain, placedBox } from '#geometry/video-place.ts';
import { buildVideoCardComposition } from '#layers/card/card-graph.ts';
import { videoCardFor } from '#layers/card/video-card.ts';
import { hideInSource } from '#layers/compositor/hide-places.ts';
import {
  atTime,
  burnAtTime,
  fromStart,
  layersOfStretch,
  type StretchStart,
} from '#layers/compositor/stretch.ts';
import { applyPersonBlurToFilter } from '#layers/person-blur/person-graph.ts';
import { buildAssFilter, escapeFilterPath } from '#media/ffmpeg/ffmpeg-paths.ts';
import type { PlayedSeconds } from '#shared/clocks.ts';
import { FINAL_FRAME_RATE, FINAL_RENDER_SIZE, TITLE_TRANSITION_SECONDS } from '#shared/limits.ts';
import { decimalText } from '#shared/numbers.ts';
import type { FramePart, VideoFilterOptions } from '#shared/render/render-types.ts';
import { getSpedUpDuration, retimeFilter } from '#timing/playback-speed.ts';
import { getRateVideoFilter } from '#timing/segment-speed.ts';
import {
  applyBrandMarkToFilter,
  buildAudioWaveTail,
  buildLayerChains,
  type FilterServices,
  videoPlaceFor,
} from './filter-overlays.ts';

const TONES: Readonly<Record<string, string>> = {
  grayscale: ',format=gray,format=yuv420p',
  soft: ',eq=contrast=0.94:saturation=0.9:brightness=0.02',
  clear: ',eq=contrast=1.12:saturation=1.08',
};

/** The position of a part in the clip, before and after the clip's speed is applied. */
export interface BodyStretch extends StretchStart {
  playedAt: PlayedSeconds;
  /** Length before the clip's speed is applied. */
  seconds: number;
}

export type VideoFilters = ReturnType<typeof createVideoFilters>;

export function createVideoFilters(services: FilterServices) {
  const burn = (assPath: string | null) => buildAssFilter(assPath, services.getRenderFontsDir());

  /** Builds the graph without the brand's logo and the person effect. */
  function buildVideoFilterBase(
    layout: string | undefined,
    assPath: string | null,
    options: VideoFilterOptions,
  ): string {
    const { frameRate, speed, segmentRate, durationSeconds } = options;
    const { under, over } = buildLayerChains(options, assPath, services);
    return [
      composeLayout(layout, options),
      buildAudioWaveTail(layout, options),
      under && `[lf0];${under};[lfout]null`,
      over && `[lv0];${over};[lvout]null`,
      getRateVideoFilter(segmentRate),
      assPath && `,${burn(assPath)}`,
      // Placed after the captions, so that their speed changes together with the picture.
      retimeFilter(speed ?? 1, frameRate),
      buildFadeFilter(getSpedUpDuration(durationSeconds, speed), options),
      '[v]',
    ].join('');
  }

  return {
    /** `layout` is that of the cut or else of the plan. `assPath` is the subtitle document to draw. */
    buildVideoFilter(
      layout: string | undefined,
      assPath: string | null,
      options: VideoFilterOptions,
    ): string {
      const base = buildVideoFilterBase(layout, assPath, options);
      const hidden = hideInSource(base, takenSource(options), options.hidden);
      const blurred = applyPersonBlurToFilter(hidden, options.personBlur, escapeFilterPath);
      // The logo has its own file and must not be blurred with the source, so it is added afterwards.
      return applyBrandMarkToFilter(blurred, options, services);
    },

    /**
     * Draws everything that spans the whole clip on one part of it. The picture's times begin at 0, so captions and
     * fades get their times in the whole clip.
     */
    drawBody(
      graph: string,
      assPath: string | null,
      options: VideoFilterOptions,
      stretch: BodyStretch,
    ): string {
      const { speed = 1, frameRate = FINAL_FRAME_RATE, durationSeconds } = options;
      // Pictures that are skipped because of the clip's speed were never drawn.
      const pictures = frameRate / speed;
      const { playedAt, seconds } = stretch;
      const layers = layersOfStretch(options.layers ?? [], stretch, seconds);
      const { under, over } = buildLayerChains(
        { ...options, layers, durationSeconds: seconds, frameRate: pictures },
        assPath,
        services,
        stretch,
      );
      const length = getSpedUpDuration(durationSeconds, speed);
      const out = bodyFadeOut(length, options.endRest);
      const fades = buildFadeFilter(length, {
        ...options,
        fadeIn: options.fadeIn && playedAt < TITLE_TRANSITION_SECONDS,
        fadeOut: options.fadeOut && out !== null && playedAt + getSpedUpDuration(seconds, speed) > out.start,
      }).slice(1);
      const drawn = [
        graph.replace(/\[v\]$/, `[vbody];[vbody]${fromStart(pictures)}`),
        under && `[lf0];${under};[lfout]null`,
        over && `[lv0];${over};[lvout]null`,
        assPath && `,${burnAtTime(stretch, burn(assPath))}`,
        retimeFilter(speed ?? 1, frameRate),
        fades && `,${atTime(playedAt, fades)}`,
        '[v]',
      ].join('');
      return applyBrandMarkToFilter(drawn, options, services);
    },
  };
}

/**
 * ffmpeg fades from a colour only in RGB. Its fast conversion would darken the picture by two levels, so the exact one
 * is used.
 */
const EXACT = 'scale=flags=bicubic+accurate_rnd+full_chroma_int+full_chroma_inp';
const [EXACT_RGB, EXACT_YUV] = [`${EXACT},format=gbrp`, `${EXACT},format=yuv420p`];

/** Returns the fades for a clip of this played length. Its sound fades at the same times. */
export function buildFadeFilter(
  length: number,
  {
    fadeIn,
    fadeInColor,
    fadeOut,
    endRest,
  }: Pick<VideoFilterOptions, 'fadeIn' | 'fadeInColor' | 'fadeOut' | 'endRest'>,
): string {
  const fadeInFilter = `fade=t=in:st=0:d=${TITLE_TRANSITION_SECONDS}`;
  const out = fadeOut && bodyFadeOut(length, endRest);
  return [
    fadeIn && !fadeInColor ? `,${fadeInFilter}` : '',
    fadeIn && fadeInColor ? `,${EXACT_RGB},${fadeInFilter}:color=${fadeInColor},${EXACT_YUV}` : '',
    out ? `,fade=t=out:st=${out.start.toFixed(2)}:d=${out.duration.toFixed(2)}` : '',
  ].join('');
}

/**
 * Reads the source, but only the frames that the export needs, and repeats frames where the source has none, because layers may still
 * move. Frames are counted from the cut's start, so that picture and sound stay synchronised.
 */
function takenSource({ sourceFrames: frames, plainPicture = [] }: VideoFilterOptions): string {
  // Deinterlacing needs neighbouring pictures, so it runs before any are dropped.
  const plain = plainPicture.map((filter) => `${filter},`).join('');
  if (!frames) return `[0:v]${plain}`;
  const taken = `fps=${decimalText(frames.rate)}:start_time=${decimalText(frames.from)}`;
  return `[0:v]tpad=stop=-1:stop_mode=clone,${plain}${taken},settb=AVTB,`;
}

/** Prepares the source from input 0 for a layout: crop, rotation, mirroring, and a second crop for a zoom. */
function sourceChain(
  layout: string | undefined,
  options: VideoFilterOptions,
  fillFraming: FramePart | null,
): string {
  const front = pickFrontFraming(options);
  // Layouts that fill their box apply the zoom in the same crop.
  const frontCrop =
    fillFraming && isFillLayout(layout) && !options.dualFrame
      ? ''
      : buildSourceCropFilter(front.zoom, front.alignX, front.alignY, front.path);
  return [
    takenSource(options),
    sourceCropFilter(options.sourceCrop),
    rotateFilter(options.rotate),
    mirrorFilter(options.mirror),
    beginAt(options.cutSeconds),
    frontCrop,
  ].join('');
}

/** Places the source on the frame, without a label at the end. */
function composeLayout(layout: string | undefined, options: VideoFilterOptions): string {
  const { renderSize = FINAL_RENDER_SIZE, dualFrame, squareRoom: room = false } = options;
  const { width, height } = renderSize;
  const fillFraming = isFillLayout(layout) ? pickFillFraming(options) : null;
  const source = sourceChain(layout, options, fillFraming);
  // Applied after scaling, where there are the fewest pixels.
  const colourFilter = options.sourceColours ? `,${options.sourceColours}` : '';
  const toneFilter = TONES[options.videoTone ?? ''] ?? '';
  const tinted = colourFilter + toneFilter;
  const canvasColor = getCanvasBackgroundColor(options.canvasBackground);
  const backgroundImage =
    isPadLayout(layout) && options.backgroundImage?.path
      ? { ...options.backgroundImage, from: options.cutSeconds }
      : null;
  const drawing = { source, renderSize, fillFraming, colourFilter, toneFilter };
  const common = { ...drawing, canvasColor, backgroundImage };

  const solo = { focus: options.segmentFocus, sourceAspect: options.focusAspect };
  const dual = buildDualFrameChain(source, renderSize, dualFrame, tinted, solo);
  if (dual) return dual;

  const place = videoPlaceFor(options);
  if (place) {
    const sourceAspect = options.placeAspect ?? rotatedAspect(options.sourceAspect, options.rotate);
    const rect = placedBox(layout, renderSize, place, { sourceAspect, room });
    return buildPlacedChain(layout, { ...common, rect, escapePath: escapeFilterPath });
  }

  const card = videoCardFor(layout, options);
  const onCard =
    card &&
    buildVideoCardComposition(layout, {
      ...common,
      card,
      canvasLight: isLightCanvasBackground(options.canvasBackground),
      escapePath: escapeFilterPath,
      room,
    });
  if (onCard) return onCard;

  const onPicture = backgroundImage && getPadForegroundGeometry(layout, renderSize, fillFraming, 0, { room });
  if (onPicture) {
    const { scaleFilter, overlayX, overlayY } = onPicture;
    return [
      buildBackgroundImageBase(backgroundImage, renderSize, escapeFilterPath),
      `${source},${scaleFilter}${tinted}[fg]`,
      `[bg][fg]overlay=${overlayX}:${overlayY}`,
    ].join(';');
  }

  const box = getFilledBox(layout, renderSize, { room });
  if (box) {
    const { x, y, w, h } = box;
    const filled = `${source},${fillTo(w, h, fillFraming)}${colourFilter}`;
    const pad = `,pad=${width}:${height}:${x}:${y}:color=${canvasColor}`;
    // Below the band, the colour correction doesn't change the background colour.
    return filled + (layout === 'bottom-info' ? toneFilter + pad : pad + toneFilter);
  }

  const fit = `scale=${width}:${height}:force_original_aspect_ratio=decrease`;
  switch (layout) {
    case 'original-fit':
      return `${source},${fit}${colourFilter},pad=${width}:${height}:(ow-iw)/2:(oh-ih)/2:color=${canvasColor}${toneFilter}`;
    case 'top-gradient':
      return `${source},${fillTo(width, height, fillFraming)}${tinted}`;
    default:
      return [
        buildBlurBackgroundBase(source, renderSize, colourFilter),
        `${source},${fit}${tinted}[fg]`,
        '[bg][fg]overlay=(W-w)/2:(H-h)/2',
      ].join(';');
  }
}
