/**
 * A video that the user made smaller and put somewhere else on the frame. Render, text bands and stage ask the same
 * gate and compute the same box; without a placement everything is as if this didn't exist.
 */

import { clamp, positiveOr } from '#shared/numbers.ts';
import { cleanVideoPlace } from '#shared/orientation.ts';
import {
  MAX_PLACE_SIZE,
  MIN_PLACE_SIZE,
  type VideoCard,
  type VideoPlace,
} from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import type { BackgroundImage, FramePart, Size } from '#shared/render/render-types.ts';
import {
  type Box,
  buildBackgroundImageBase,
  buildBlurBackgroundBase,
  DEFAULT_SOURCE_ASPECT,
  fillTo,
  getSquareTitleGeometry,
  isFillLayout,
  isPadLayout,
  VIDEO_BAND_SHARE,
} from './render-geometry.ts';

export { cleanVideoPlace };

/** Why a placement rests and the layout's own box is used. */
export type PlaceRest = 'none' | 'dual' | 'face' | 'card';

interface PlaceChoices {
  videoPlace?: unknown;
  dualFrame?: unknown;
  /** A mode, or whether the cut being drawn follows a face. */
  faceFollow?: unknown;
  videoCard?: VideoCard | null;
}

/** A card that only asks for room above the title draws nothing. */
function cardDraws(card: VideoCard | null | undefined): boolean {
  return Boolean(card && (card.round || (card.border ?? null) !== null || card.frame || card.soft));
}

export function placeRest({ videoPlace, dualFrame, faceFollow, videoCard }: PlaceChoices): PlaceRest | null {
  if (!cleanVideoPlace(videoPlace)) return 'none';
  if (dualFrame) return 'dual';
  if (faceFollow && faceFollow !== 'off') return 'face';
  return cardDraws(videoCard) ? 'card' : null;
}

export function placeApplies(choices: PlaceChoices): boolean {
  return placeRest(choices) === null;
}

export interface LayoutBoxOptions {
  /** The source as shown. */
  sourceAspect?: number | null;
  /** The square room is on. */
  room?: boolean;
}

/** Where a layout puts the video by itself. */
export function layoutBox(
  layout: string | undefined,
  { width, height }: Size,
  { sourceAspect, room = false }: LayoutBoxOptions = {},
): Box {
  const centred = (w: number, h: number) => ({ x: (width - w) / 2, y: (height - h) / 2, w, h });
  if (layout === 'top-gradient') return { x: 0, y: 0, w: width, h: height };
  if (layout === 'bottom-info') return { x: 0, y: 0, w: width, h: Math.round(height * VIDEO_BAND_SHARE) };
  if (layout === 'square-title') {
    const { squareSize } = getSquareTitleGeometry({ width, height }, { room });
    return centred(squareSize, squareSize);
  }
  const aspect = positiveOr(sourceAspect, DEFAULT_SOURCE_ASPECT);
  const fits = width / aspect <= height;
  return fits ? centred(width, width / aspect) : centred(height * aspect, height);
}

/** The box at the size and place the user chose, always inside the frame. `even` for pictures that are encoded. */
function placeRect(
  box: Pick<Box, 'w' | 'h'>,
  { width, height }: Size,
  place: VideoPlace,
  { even = false }: { even?: boolean } = {},
): Box {
  const size = clamp(place.size || 1, MIN_PLACE_SIZE, MAX_PLACE_SIZE);
  const side = (length: number, limit: number) => {
    const placed = Math.min(limit, Math.max(0, length) * size);
    return even ? Math.max(2, 2 * Math.floor(placed / 2)) : placed;
  };
  const start = (centre: number, length: number, limit: number) => {
    const at = clamp(centre * limit, length / 2, limit - length / 2) - length / 2;
    return even ? Math.round(at) : at;
  };
  const w = side(box.w, width);
  const h = side(box.h, height);
  return { x: start(place.x || 0, w, width), y: start(place.y || 0, h, height), w, h };
}

export function placedBox(
  layout: string | undefined,
  frame: Size,
  place: VideoPlace,
  options: LayoutBoxOptions = {},
): Box {
  return placeRect(layoutBox(layout, frame, options), frame, place, { even: true });
}

/** Encoders leave pixels off square by a hair, which nobody sees. */
const SQUARE_TOLERANCE = 0.01;

/** Width over height of one pixel of a video stream in ffprobe's list. */
export function pixelAspectOf(stream: unknown): number {
  const [width = 0, height = 0] = String(asRecord(stream)?.sample_aspect_ratio).split(':').map(Number);
  return width > 0 && height > 0 && Math.abs(width / height - 1) > SQUARE_TOLERANCE ? width / height : 1;
}

/** Of a video stream in ffprobe's list: a phone stores its upright videos lying. */
export function isStoredLying(stream: unknown): boolean {
  const { side_data_list: sideData, tags } = asRecord(stream) ?? {};
  const rotations = Array.isArray(sideData) ? sideData.map((entry) => asRecord(entry)?.rotation) : [];
  const rotation = rotations.find((value) => Number.isFinite(value)) ?? (Number(asRecord(tags)?.rotate) || 0);
  return Math.abs(Math.round(Number(rotation) / 90)) % 2 === 1;
}

/** The aspect at which a video stream of ffprobe's list is shown. */
export function shownAspect(stream: unknown): number | null {
  const { width, height } = asRecord(stream) ?? {};
  const [w, h] = [Number(width) * pixelAspectOf(stream), Number(height)];
  if (!(w > 0 && h > 0)) return null;
  return isStoredLying(stream) ? h / w : w / h;
}

/** How far players turn a video stream of ffprobe's list: 0, 90, 180 or 270 degrees, clockwise. */
export function shownTurn(stream: unknown): number {
  const { side_data_list: sideData, tags } = asRecord(stream) ?? {};
  const rotations = Array.isArray(sideData) ? sideData.map((entry) => asRecord(entry)?.rotation) : [];
  const counterclockwise = rotations.find((value) => Number.isFinite(value));
  const degrees =
    counterclockwise === undefined ? Number(asRecord(tags)?.rotate) || 0 : -Number(counterclockwise);
  return (((Math.round(degrees / 90) % 4) + 4) % 4) * 90;
}

export interface PlacedChain {
  /** The source up to where a layout begins, without an output label. */
  source: string;
  renderSize: Size;
  rect: Box;
  fillFraming: FramePart | null;
  /** Both empty, or with their leading comma. The first brings the source to the colours of the graph. */
  colourFilter?: string;
  toneFilter: string;
  canvasColor: string;
  /** Only for pad layouts. */
  backgroundImage?: BackgroundImage | null;
  escapePath: (path: string) => string;
}

/** Draws the placed video over its layout's own background. The caller goes on with the chain. */
export function buildPlacedChain(layout: string | undefined, chain: PlacedChain): string {
  const { source, renderSize, rect, fillFraming, colourFilter = '', toneFilter } = chain;
  const { canvasColor, backgroundImage, escapePath } = chain;
  const { width, height } = renderSize;
  const { x, y, w, h } = rect;

  let base = buildBlurBackgroundBase(source, renderSize, colourFilter);
  if (isPadLayout(layout)) {
    // Painted over the source, the canvas lasts exactly as long as the source does. Stretching the source marks its
    // pixels as wide, and players would stretch the whole film by that mark.
    base = backgroundImage?.path
      ? buildBackgroundImageBase(backgroundImage, renderSize, escapePath)
      : `${source},scale=${width}:${height}${colourFilter},setsar=1,drawbox=x=0:y=0:w=iw:h=ih:color=${canvasColor}:t=fill[bg]`;
  }

  // Where these layouts draw on a plain canvas, the tone colours the canvas too.
  const toneOnAll = (layout === 'original-fit' || layout === 'square-title') && !backgroundImage?.path;
  const [boxTone, afterTone] = toneOnAll ? ['', toneFilter] : [toneFilter, ''];
  const fills = isFillLayout(layout);
  const fit = fills
    ? fillTo(w, h, fillFraming)
    : `scale=${w}:${h}:force_original_aspect_ratio=decrease:force_divisible_by=2`;
  const at = fills ? `${x}:${y}` : `${x}+(${w}-w)/2:${y}+(${h}-h)/2`;
  return [base, `${source},${fit}${colourFilter}${boxTone}[fg]`, `[bg][fg]overlay=${at}${afterTone}`].join(
    ';',
  );
}
