/**
 * A video that the user made smaller and moved on the frame. Render, text layout and stage use these functions, so that
 * they agree. Without such a placement they change nothing.
 */

import { clamp, positiveOr } from '#shared/numbers.ts';
import {
  type DualFrame,
  MAX_PLACE_SIZE,
  MIN_PLACE_SIZE,
  type VideoCard,
  type VideoPlace,
} from '#shared/project/project-types.ts';
import type { FramePart, Size, TextRoom } from '#shared/render/render-types.ts';
import {
  type Box,
  buildBackgroundImageBase,
  buildBlurBackgroundBase,
  DEFAULT_SOURCE_ASPECT,
  type DrawnBackground,
  fillTo,
  getFilledBox,
  isFillLayout,
  isPadLayout,
} from './render-geometry.ts';

/** Why the user's placement isn't used, so that the video stays in the layout's own box. */
export type PlaceRest = 'none' | 'dual' | 'face' | 'card';

interface PlaceChoices {
  videoPlace?: VideoPlace;
  dualFrame?: DualFrame | null;
  /** The mode of following faces, or whether the drawn cut follows one. */
  faceFollow?: string | boolean;
  videoCard?: VideoCard | null;
}

/** Whether the card draws anything. One that only makes room above the title doesn't. */
function cardDraws(card: VideoCard | null | undefined): boolean {
  return Boolean(card && (card.round || (card.border ?? null) !== null || card.frame || card.soft));
}

export function placeRest({ videoPlace, dualFrame, faceFollow, videoCard }: PlaceChoices): PlaceRest | null {
  if (!videoPlace) return 'none';
  if (dualFrame) return 'dual';
  if (faceFollow && faceFollow !== 'off') return 'face';
  return cardDraws(videoCard) ? 'card' : null;
}

export function placeApplies(choices: PlaceChoices): boolean {
  return placeRest(choices) === null;
}

export interface LayoutBoxOptions {
  /** The visible aspect of the source. */
  sourceAspect?: number | null;
  /** The room that the frame keeps for text. */
  room?: TextRoom;
}

/** The box in which a layout puts the video, without a placement by the user. */
export function layoutBox(
  layout: string | undefined,
  { width, height }: Size,
  { sourceAspect, room = false }: LayoutBoxOptions = {},
): Box {
  const centred = (w: number, h: number) => ({ x: (width - w) / 2, y: (height - h) / 2, w, h });
  if (layout === 'top-gradient') return { x: 0, y: 0, w: width, h: height };
  const filled = getFilledBox(layout, { width, height }, { room });
  if (filled) return filled;
  const aspect = positiveOr(sourceAspect, DEFAULT_SOURCE_ASPECT);
  const fits = width / aspect <= height;
  return fits ? centred(width, width / aspect) : centred(height * aspect, height);
}

/**
 * The box with the size and place that the user chose, always inside the frame. With `even` its sizes are even, as
 * encoders require.
 */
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

export interface PlacedChain {
  /** The filters for the source before the layout begins, without an output label. */
  source: string;
  renderSize: Size;
  rect: Box;
  fillFraming: FramePart | null;
  /** Both filters are empty or begin with a comma. `colourFilter` converts the source to the colours of the graph. */
  colourFilter?: string;
  toneFilter: string;
  canvasColor: string;
  /** Used only for layouts with a visible canvas. */
  backgroundImage?: DrawnBackground | null;
  escapePath: (path: string) => string;
}

/** Draws the placed video over the background of its layout. The caller adds the rest of the graph. */
export function buildPlacedChain(layout: string | undefined, chain: PlacedChain): string {
  const { source, renderSize, rect, fillFraming, colourFilter = '', toneFilter } = chain;
  const { canvasColor, backgroundImage, escapePath } = chain;
  const { width, height } = renderSize;
  const { x, y, w, h } = rect;

  let base = buildBlurBackgroundBase(source, renderSize, colourFilter);
  if (isPadLayout(layout)) {
    // The canvas is painted over the source, so that it lasts exactly as long. `setsar` is needed because scaling would
    // mark the pixels as not square, and players would then stretch the whole film.
    base = backgroundImage?.path
      ? buildBackgroundImageBase(backgroundImage, renderSize, escapePath)
      : `${source},scale=${width}:${height}${colourFilter},setsar=1,drawbox=x=0:y=0:w=iw:h=ih:color=${canvasColor}:t=fill[bg]`;
  }

  // In these layouts the colour filter also applies to a plain canvas.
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
