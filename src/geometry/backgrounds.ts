/**
 * What lies behind the video: the user's picture, or the source itself, blurred and darkened. Also decides about the
 * square room: on frames wider than 9:16, a square video leaves as much room for text as on 9:16.
 */

import { decimalText, fixedText, roundTo } from '#shared/numbers.ts';
import type { VideoCard } from '#shared/project/project-types.ts';
import type { PlayRes, TitlePayload } from '#shared/render/caption-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { BackgroundImage, Size, TextRoom } from '#shared/render/render-types.ts';
import { DEFAULT_SOURCE_ASPECT } from './crop-framing.ts';
import { exifTurnSuffix, pictureSource } from './picture-source.ts';

/** The strength of the blur on a frame whose shorter side has 1080 pixels. */
export const BACKGROUND_BLUR_SIGMA = 22;
/**
 * The shorter side of the copy that is blurred. A small copy takes less than half the time of a whole render, and looks
 * the same.
 */
export const BLUR_WORK_SHORT_SIDE = 270;

/**
 * Must follow every picture that is added to a film's filter graph. Newer versions of ffmpeg would otherwise keep the
 * picture's full brightness range, and change the film's colours to match.
 */
export const IN_FILM_RANGE = 'scale=out_color_matrix=bt601:out_range=tv';

export interface BackgroundChecks {
  /** Whether the render may read the file. */
  isAllowed(path: string): boolean;
  /** The EXIF orientation that is stored in the file. */
  readOrientation(path: string): number;
}

export interface CheckedBackground {
  backgroundImage: BackgroundImage | null;
  warning: 'background-unavailable' | null;
}

export function checkBackground(
  image: RenderPayload['backgroundImage'],
  checks: BackgroundChecks,
): CheckedBackground {
  if (!image) return { backgroundImage: null, warning: null };
  const { path, dim = 0 } = image;
  if (!checks.isAllowed(path)) return { backgroundImage: null, warning: 'background-unavailable' };
  const orientation = checks.readOrientation(path);
  return {
    backgroundImage: {
      path,
      dim,
      ...(orientation > 1 && { orientation }),
    },
    warning: null,
  };
}

const cover = ({ width, height }: Size) =>
  `scale=${width}:${height}:force_original_aspect_ratio=increase,crop=${width}:${height}`;

/**
 * Sets the time of the first picture. By default it is 0. A negative time applies only to the later pictures, and the
 * first one is at 0.
 */
export function beginAt(seconds = 0): string {
  if (seconds < 0) return `setpts='max(0,PTS-STARTPTS${decimalText(seconds)}/TB)'`;
  return `setpts=PTS-STARTPTS${seconds ? `+${decimalText(seconds)}/TB` : ''}`;
}

/** The user's picture as a graph draws it. */
export interface DrawnBackground extends BackgroundImage {
  /** The time of the video's first picture. An earlier background would be shown alone, without the video. */
  from?: number;
}

/**
 * Draws the user's picture over the whole frame, as `[bg]`. Photos use the full range of brightness, so they are
 * converted to the film's range before anything is laid over them.
 */
export function buildBackgroundImageBase(
  { path, dim, orientation, from }: DrawnBackground,
  renderSize: Size,
  escapePath: (path: string) => string,
): string {
  const darken = dim > 0 ? `,eq=brightness=-${fixedText(dim, 2)}` : '';
  // `overlay` takes its frame rate from the background. A picture's usual 25 frames per second would drop frames of the
  // film.
  const still = `trim=end_frame=1,settb=AVTB${from ? `,${beginAt(from)}` : ''}`;
  return `${pictureSource(escapePath(path))},${still}${exifTurnSuffix(orientation)},${cover(renderSize)},${IN_FILM_RANGE},format=yuv420p${darken}[bg]`;
}

/** The strength of the blur. It is stronger on larger frames, so that it looks alike at every size. */
export function backgroundBlurSigma({ width, height }: Size): number {
  if (!(width > 0 && height > 0)) return BACKGROUND_BLUR_SIGMA;
  return roundTo((BACKGROUND_BLUR_SIGMA * Math.min(width, height)) / 1080, 2);
}

/** The size of the copy that is blurred instead of a large frame; null when the frame itself is small. */
export function blurWorkSize({ width, height }: Size): Size | null {
  const shrink = Math.min(width, height) / BLUR_WORK_SHORT_SIDE;
  if (!(shrink > 1)) return null;
  const even = (side: number) => Math.max(2, Math.round(side / shrink / 2) * 2);
  return { width: even(width), height: even(height) };
}

/** Draws the blurred source over the whole frame, as `[bg]`. */
export function buildBlurBackgroundBase(source: string, renderSize: Size, colourFilter = ''): string {
  const work = blurWorkSize(renderSize);
  const size = work ?? renderSize;
  const enlarge = work ? `,scale=${renderSize.width}:${renderSize.height}:flags=bilinear` : '';
  const sigma = decimalText(backgroundBlurSigma(size));
  return `${source},${cover(size)}${colourFilter},gblur=sigma=${sigma},eq=brightness=-0.08${enlarge}[bg]`;
}

// ---- The square room --------------------------------------------------------------------------------------

export interface SquareRoomOptions extends Size {
  title?: Partial<Pick<TitlePayload, 'mode' | 'line1' | 'tagColor' | 'room'>> | null;
  /** The layout of the plan, never that of a single cut. */
  layout?: string;
  videoCard?: VideoCard | null;
}

/**
 * The room that the frame keeps for text, which is decided once per render. With a square video, this is the square room.
 * It is needed for a fixed title with a row of hashtags, or for a card that asks for it. On wide and 1:1 frames, such a
 * card isn't square, since it would be small, with much empty canvas beside it. On wide ones, a video above its information
 * has room around it.
 */
export function squareRoomOn(options: SquareRoomOptions): TextRoom {
  const { width, height, title, layout, videoCard } = options;
  if (title?.mode !== 'fixed' || !title.line1) return false;
  if (layout === 'bottom-info') return title.room !== undefined;
  const wider = width > 0 && height > 0 && height * 9 < width * 16;
  if (layout !== 'square-title' || !wider) return false;
  if (title.tagColor) return true;
  return videoCard?.titleRoom === true && (width >= height ? 'wide' : true);
}

/** The side of the square video in pixels, as an even number. It takes the same share of the height as on 9:16. */
export function squareRoomSide(width: number, height: number): number {
  return Math.min(Math.round(width), 2 * Math.floor((height * 9) / 32));
}

export interface TextColumn {
  x: number;
  width: number;
}

/** A video that is at least this share of the frame's width fills it, else a hairline of canvas would show beside it. */
const ALMOST_WHOLE = 0.98;

/** The place of the video across the frame. */
export function squareRoomColumn({ x, y }: PlayRes, room: TextRoom = true): TextColumn {
  const side = squareRoomSide(x, y);
  const whole = side * DEFAULT_SOURCE_ASPECT;
  // In steps of four, so that the margins on both sides are equal and even.
  const wide = whole < ALMOST_WHOLE * x ? 4 * Math.floor(whole / 4) : x;
  const width = room === 'wide' ? wide : side;
  return { x: Math.round((x - width) / 2), width };
}

/**
 * The column for title, brand name and logo; null without the square room. `layout` is that of the plan, never that of
 * a single cut.
 */
export function squareRoomTextColumn(
  room: TextRoom | undefined,
  playRes: PlayRes,
  layout?: string,
): TextColumn | null {
  return room && layout !== 'bottom-info' ? squareRoomColumn(playRes, room) : null;
}
