/**
 * What a filter graph draws over the video: the sound wave, the layers and, above all texts, the brand's logo. Text
 * layers are part of the subtitle document.
 */
import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { assColorHex, getAssColor } from '#ass/ass-colour.ts';
import { audioWaveRect, buildAudioWaveOverlay, captionBand, videoRectFor } from '#audio/audio-wave.ts';
import {
  croppedAspect,
  rotatedAspect,
  squareRoomTextColumn,
  type TextColumn,
} from '#geometry/render-geometry.ts';
import { placeApplies } from '#geometry/video-place.ts';
import { videoCardFor, videoCardGeometry } from '#layers/card/video-card.ts';
import { buildLayerFilters, type LayerChains } from '#layers/compositor/layer-filters.ts';
import type { StretchStart } from '#layers/compositor/stretch.ts';
import { escapeFilterPath } from '#media/ffmpeg/ffmpeg-paths.ts';
import { DEFAULT_PLAY_RES, FINAL_FRAME_RATE, FINAL_RENDER_SIZE } from '#shared/limits.ts';
import type { VideoPlace } from '#shared/project/project-types.ts';
import type { PlayRes, Point } from '#shared/render/caption-types.ts';
import type { BrandOverlay, Size, VideoFilterOptions } from '#shared/render/render-types.ts';

interface BrandLayout {
  markSize: number;
  mark: Point | null;
}

export interface BrandMarkDrawing {
  brandMarkLayout(
    layout: string | undefined,
    overlay: BrandOverlay,
    playRes: PlayRes,
    column: TextColumn | null,
    captionFamily: string | undefined,
  ): BrandLayout;
  applyBrandOverlayToFilter(
    filter: string,
    options: {
      markPath: string;
      orientation: number;
      overlayLayout: BrandLayout;
      renderSize: Size;
      playRes: PlayRes;
      escapeFilterPath: (path: string) => string;
    },
  ): string;
}

export interface FilterServices {
  /** Returns the folder of fonts for subtitles; null to use the system's. */
  getRenderFontsDir(): string | null;
  /** Returns the orientation of a photo that the graph reads itself. */
  readImageOrientation(path: string): number;
  isAllowedLayerPath(path: string): boolean;
  brandMark: BrandMarkDrawing;
}

/** Returns the user's free placement of the video if it applies to this cut. Picture and sound wave share this. */
export function videoPlaceFor(options: VideoFilterOptions): VideoPlace | null {
  const { videoPlace, dualFrame, faceFraming, videoCard } = options;
  const applies = placeApplies({ videoPlace, dualFrame, faceFollow: Boolean(faceFraming), videoCard });
  return applies && videoPlace ? videoPlace : null;
}

/** Blended effects are in files beside the captions, so they are drawn only together with captions. */
export function buildLayerChains(
  options: VideoFilterOptions,
  assPath: string | null,
  { isAllowedLayerPath, readImageOrientation, getRenderFontsDir }: FilterServices,
  /** When the picture begins in the exported clip. */
  start?: StretchStart,
): LayerChains {
  const { renderSize = FINAL_RENDER_SIZE, frameRate = FINAL_FRAME_RATE } = options;
  return buildLayerFilters({
    layers: options.layers ?? [],
    base: { ...renderSize, frameRate },
    isAllowed: isAllowedLayerPath,
    imageOrientation: readImageOrientation,
    videos: options.layerVideos,
    findBlendFile(name) {
      const path = assPath && join(dirname(assPath), name);
      return path && existsSync(path) ? path : null;
    },
    fontsDir: getRenderFontsDir(),
    start,
    blendTotalSeconds: options.durationSeconds,
    retimed: (options.speed ?? 1) !== 1,
  });
}

/** Continues a picture chain without a label, and ends without one. Empty when there is no sound wave. */
export function buildAudioWaveTail(layout: string | undefined, options: VideoFilterOptions): string {
  const { audioWave: wave } = options;
  if (!wave) return '';
  const { renderSize = FINAL_RENDER_SIZE } = options;
  // In a cut at another speed, the wave needs a picture for each one of the source, wherever a part begins.
  const frameRate = options.sourceFrames?.rate ?? options.frameRate;
  const place = videoPlaceFor(options);
  const card = videoCardFor(layout, options);
  const shown = rotatedAspect(croppedAspect(options.sourceAspect, options.sourceCrop), options.rotate);
  const video = videoRectFor({
    layout,
    renderSize,
    sourceAspect: (place && options.placeAspect) || shown,
    margin: card ? videoCardGeometry(renderSize, card).margin : 0,
    dualFrame: Boolean(options.dualFrame),
    room: options.squareRoom,
    place,
  });
  const band = captionBand(options.waveCaptionY, renderSize.height, options.waveCaptionScale);
  const colorHex = assColorHex(getAssColor(wave.color ?? 'white'))?.slice(1);
  const rect = audioWaveRect(video, renderSize, wave.style, band);
  const drawn = buildAudioWaveOverlay(wave.style, rect, { colorHex, frameRate, from: options.cutSeconds });
  // Without this, the wave would be too early when the sound begins after the picture.
  return drawn.replace('[0:a]', '[0:a]aresample=async=1:first_pts=0,');
}

export function applyBrandMarkToFilter(
  filter: string,
  options: VideoFilterOptions,
  { brandMark, readImageOrientation }: FilterServices,
): string {
  // Logo and name are placed by the clip's layout, since they must not jump at a cut that has its own.
  const { layout, brandOverlay, squareRoom, renderSize = FINAL_RENDER_SIZE, brandCaptionFamily } = options;
  const markPath = brandOverlay?.markPath;
  if (!markPath) return filter;
  const playRes = options.playRes ?? { x: DEFAULT_PLAY_RES.width, y: DEFAULT_PLAY_RES.height };
  const column = squareRoomTextColumn(squareRoom, playRes, layout);
  return brandMark.applyBrandOverlayToFilter(filter, {
    markPath,
    orientation: readImageOrientation(markPath),
    overlayLayout: brandMark.brandMarkLayout(layout, brandOverlay, playRes, column, brandCaptionFamily),
    renderSize,
    playRes,
    escapeFilterPath,
  });
}
