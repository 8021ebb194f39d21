/**
 * The filter graph of every picture: film, cuts, stills and the editor's backdrop. It reads the source from input 0
 * and ends in `[v]`. A feature that is off adds no text.
 */

import { getCanvasBackgroundColor, isLightCanvasBackground } from '#ass/ass-colour.ts';
import { bodyFadeOut } from '#audio/audio-graph.ts';
import {
  buildBackgroundImageBase,
  buildBlurBackgroundBase,
  buildDualFrameChain,
  buildSourceCropFilter,
  fillTo,
  getPadForegroundGeometry,
  getSquareTitleGeometry,
  isFillLayout,
  isPadLayout,
  mirrorFilter,
  pickFillFraming,
  pickFrontFraming,
  rotatedAspect,
  rotateFilter,
  sourceCropFilter,
  VIDEO_BAND_SHARE,
} from '#geometry/render-geometry.ts';
import { buildPlacedChain, placedBox } from '#geometry/video-place.ts';
import { buildVideoCardComposition } from '#layers/card/card-graph.ts';
import { videoCardFor } from '#layers/card/video-card.ts';
import { atTime, burnAtTime, fromStart, layersOfStretch } from '#layers/compositor/stretch.ts';
import { applyPersonBlurToFilter } from '#layers/person-blur/person-graph.ts';
import { buildAssFilter, escapeFilterPath } from '#media/ffmpeg/ffmpeg-paths.ts';
import type { JoinedSeconds, PlayedSeconds } from '#shared/clocks.ts';
import { FINAL_FRAME_RATE, FINAL_RENDER_SIZE, TITLE_TRANSITION_SECONDS } from '#shared/limits.ts';
import { decimalText } from '#shared/numbers.ts';
import type { FramePart, VideoFilterOptions } from '#shared/render/render-types.ts';
import { getSpedUpDuration, getSpeedVideoFilter } from '#timing/playback-speed.ts';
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

/** Where a stretch of the body lies, before the clip's speed and after it. */
export interface BodyStretch {
  at: JoinedSeconds;
  playedAt: PlayedSeconds;
  /** Its length before the clip's speed. */
  seconds: number;
}

export type VideoFilters = ReturnType<typeof createVideoFilters>;

export function createVideoFilters(services: FilterServices) {
  const burn = (assPath: string | null) => buildAssFilter(assPath, services.getRenderFontsDir());

  /** The picture without brand mark and person blur. */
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
      // Behind the captions, which speed up with the picture.
      getSpeedVideoFilter(speed, frameRate),
      buildFadeFilter(getSpedUpDuration(durationSeconds, speed), options),
      '[v]',
    ].join('');
  }

  return {
    /** `layout` is the cut's own, else the plan's; `assPath` are the captions to burn in. */
    buildVideoFilter(
      layout: string | undefined,
      assPath: string | null,
      options: VideoFilterOptions,
    ): string {
      const base = buildVideoFilterBase(layout, assPath, options);
      const blurred = applyPersonBlurToFilter(base, options.personBlur, escapeFilterPath);
      // The mark is read from a file of its own and must not be blurred with the source.
      return applyBrandMarkToFilter(blurred, layout, options, services);
    },

    /**
     * Draws on a stretch of the body what runs over all of it. The picture's time starts at 0; captions and fades are
     * given the time that it has in the body.
     */
    drawBody(
      graph: string,
      assPath: string | null,
      options: VideoFilterOptions,
      stretch: BodyStretch,
    ): string {
      const { speed = 1, frameRate = FINAL_FRAME_RATE, durationSeconds } = options;
      // Those that the clip's speed skips were never drawn.
      const pictures = frameRate / speed;
      const { at, playedAt, seconds } = stretch;
      const layers = layersOfStretch(options.layers ?? [], at, seconds);
      const { under, over } = buildLayerChains(
        { ...options, layers, durationSeconds: seconds, frameRate: pictures },
        assPath,
        services,
        at,
      );
      const length = getSpedUpDuration(durationSeconds, speed);
      const fades = buildFadeFilter(length, {
        ...options,
        fadeIn: options.fadeIn && playedAt < TITLE_TRANSITION_SECONDS,
        fadeOut: options.fadeOut && playedAt + getSpedUpDuration(seconds, speed) > bodyFadeOut(length).start,
      }).slice(1);
      const drawn = [
        graph.replace(/\[v\]$/, `[vbody];[vbody]${fromStart(pictures)}`),
        under && `[lf0];${under};[lfout]null`,
        over && `[lv0];${over};[lvout]null`,
        assPath && `,${burnAtTime(at, burn(assPath))}`,
        getSpeedVideoFilter(speed, frameRate),
        fades && `,${atTime(playedAt, fades)}`,
        '[v]',
      ].join('');
      return applyBrandMarkToFilter(drawn, options.layout, options, services);
    },
  };
}

/** From a colour ffmpeg fades in RGB alone. Its quick way there and back dims the picture by two levels. */
const EXACT = 'scale=flags=bicubic+accurate_rnd+full_chroma_int+full_chroma_inp';
const [EXACT_RGB, EXACT_YUV] = [`${EXACT},format=gbrp`, `${EXACT},format=yuv420p`];

/** The fades of a body of this length as played; its sound fades with it. */
export function buildFadeFilter(
  length: number,
  { fadeIn, fadeInColor, fadeOut }: Pick<VideoFilterOptions, 'fadeIn' | 'fadeInColor' | 'fadeOut'>,
): string {
  const fadeInFilter = `fade=t=in:st=0:d=${TITLE_TRANSITION_SECONDS}`;
  const { start, duration } = bodyFadeOut(length);
  return [
    fadeIn && !fadeInColor ? `,${fadeInFilter}` : '',
    fadeIn && fadeInColor ? `,${EXACT_RGB},${fadeInFilter}:color=${fadeInColor},${EXACT_YUV}` : '',
    fadeOut ? `,fade=t=out:st=${start.toFixed(2)}:d=${duration.toFixed(2)}` : '',
  ].join('');
}

/**
 * Takes only the frames that the film needs, before any work is done on them, and one for each moment: a source may
 * stand still for seconds while what lies over it moves on. Counted from the cut's start, or a cut that begins in such
 * a stretch would run ahead of its sound. The last picture stands for as long as the output takes frames: it may end
 * before the sound does.
 */
function takenFrames({ sourceFrames: frames, plainPicture = [] }: VideoFilterOptions): string {
  // Deinterlacing looks at the pictures before and after, so it comes before any is dropped.
  const plain = plainPicture.map((filter) => `${filter},`).join('');
  if (!frames) return plain;
  const taken = `fps=${decimalText(frames.rate)}:start_time=${decimalText(frames.from)}`;
  return `tpad=stop=-1:stop_mode=clone,${plain}${taken},settb=AVTB,`;
}

/** The source from input 0 to where a layout takes over: cropped, turned, mirrored, and cropped again for a zoom. */
function sourceChain(
  layout: string | undefined,
  options: VideoFilterOptions,
  fillFraming: FramePart | null,
): string {
  const front = pickFrontFraming(options);
  // Layouts that fill their box take the zoom in that one crop.
  const frontCrop =
    fillFraming && isFillLayout(layout) && !options.dualFrame
      ? ''
      : buildSourceCropFilter(front.zoom, front.alignX, front.alignY, front.path);
  return [
    '[0:v]',
    takenFrames(options),
    sourceCropFilter(options.sourceCrop),
    rotateFilter(options.rotate),
    mirrorFilter(options.mirror),
    `setpts=PTS-STARTPTS${options.cutSeconds ? `+${decimalText(options.cutSeconds)}/TB` : ''}`,
    frontCrop,
  ].join('');
}

/** Places the source on the frame and ends without a label. */
function composeLayout(layout: string | undefined, options: VideoFilterOptions): string {
  const { renderSize = FINAL_RENDER_SIZE, dualFrame, squareRoom: room = false } = options;
  const { width, height } = renderSize;
  const fillFraming = isFillLayout(layout) ? pickFillFraming(options) : null;
  const source = sourceChain(layout, options, fillFraming);
  // Behind the scaling, where there are the fewest pixels.
  const colourFilter = options.sourceColours ? `,${options.sourceColours}` : '';
  const toneFilter = TONES[options.videoTone ?? ''] ?? '';
  const tinted = colourFilter + toneFilter;
  const canvasColor = getCanvasBackgroundColor(options.canvasBackground);
  const backgroundImage =
    isPadLayout(layout) && options.backgroundImage?.path ? options.backgroundImage : null;
  const common = { source, renderSize, fillFraming, colourFilter, toneFilter, canvasColor, backgroundImage };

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

  const fit = `scale=${width}:${height}:force_original_aspect_ratio=decrease`;
  switch (layout) {
    case 'square-title': {
      const { squareSize, x, y } = getSquareTitleGeometry(renderSize, { room });
      const square = fillTo(squareSize, squareSize, fillFraming);
      return `${source},${square}${colourFilter},pad=${width}:${height}:${x}:${y}:color=${canvasColor}${toneFilter}`;
    }
    case 'original-fit':
      return `${source},${fit}${colourFilter},pad=${width}:${height}:(ow-iw)/2:(oh-ih)/2:color=${canvasColor}${toneFilter}`;
    case 'top-gradient':
      return `${source},${fillTo(width, height, fillFraming)}${tinted}`;
    case 'bottom-info': {
      const band = fillTo(width, Math.round(height * VIDEO_BAND_SHARE), fillFraming);
      // The tone comes first here and leaves the canvas its colour.
      return `${source},${band}${tinted},pad=${width}:${height}:0:0:color=${canvasColor}`;
    }
    default:
      return [
        buildBlurBackgroundBase(source, renderSize, colourFilter),
        `${source},${fit}${tinted}[fg]`,
        '[bg][fg]overlay=(W-w)/2:(H-h)/2',
      ].join(';');
  }
}
