/**
 * What lies under the video: a picture of the user's, or the source itself, blurred and darkened. And the square
 * room: on frames wider than 9:16 a square video leaves the text as much room as it has there.
 */

import { clamp, decimalText, finiteNumber, fixedText, roundTo } from '#shared/numbers.ts';
import { MAX_BACKGROUND_DIM, type VideoCard } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import type { PlayRes, TitlePayload } from '#shared/render/caption-types.ts';
import type { BackgroundImage, Size } from '#shared/render/render-types.ts';
import { exifTurnSuffix } from './exif-turn.ts';

/** On a frame whose short side is 1080. */
export const BACKGROUND_BLUR_SIGMA = 22;
/** Blurring a small copy takes less than half the time of a whole render, and looks the same. */
export const BLUR_WORK_SHORT_SIDE = 270;

/**
 * Ends the way of a picture from outside into a film's graph. Newer releases of ffmpeg otherwise keep the full range of
 * its brightness, and change the film's colours to match.
 */
export const IN_FILM_RANGE = 'scale=out_color_matrix=bt601:out_range=tv';

export interface BackgroundChecks {
  /** Whether the render may read the file. */
  isAllowed(path: string): boolean;
  /** The EXIF orientation of the file itself. */
  readOrientation(path: string): number;
}

export interface CheckedBackground {
  backgroundImage: BackgroundImage | null;
  warning: 'background-unavailable' | null;
}

export function normalizeBackgroundImage(value: unknown, checks: BackgroundChecks): CheckedBackground {
  const { path, dim } = asRecord(value) ?? {};
  if (typeof path !== 'string' || !path) return { backgroundImage: null, warning: null };
  if (!checks.isAllowed(path)) return { backgroundImage: null, warning: 'background-unavailable' };
  const orientation = checks.readOrientation(path);
  return {
    backgroundImage: {
      path,
      dim: clamp(finiteNumber(dim) ?? 0, 0, MAX_BACKGROUND_DIM),
      ...(orientation > 1 && { orientation }),
    },
    warning: null,
  };
}

const cover = ({ width, height }: Size) =>
  `scale=${width}:${height}:force_original_aspect_ratio=increase,crop=${width}:${height}`;

/**
 * The user's picture over the whole frame, as `[bg]`. Photos hold the full range of brightness, and what is laid over
 * them must not be mixed in as if it did.
 */
export function buildBackgroundImageBase(
  { path, dim, orientation }: BackgroundImage,
  renderSize: Size,
  escapePath: (path: string) => string,
): string {
  const darken = dim > 0 ? `,eq=brightness=-${fixedText(dim, 2)}` : '';
  // `overlay` hands on the clock of what lies beneath. A picture's ticks 25 times a second, and would cost the film frames.
  const still = 'trim=end_frame=1,settb=AVTB';
  return `movie='${escapePath(path)}',${still}${exifTurnSuffix(orientation)},${cover(renderSize)},${IN_FILM_RANGE},format=yuv420p${darken}[bg]`;
}

/** Stronger on larger frames, so that the blur looks alike at every size. */
export function backgroundBlurSigma({ width, height }: Size): number {
  if (!(width > 0 && height > 0)) return BACKGROUND_BLUR_SIGMA;
  return roundTo((BACKGROUND_BLUR_SIGMA * Math.min(width, height)) / 1080, 2);
}

/** The small copy that is blurred in place of a large frame; null for a frame that is small itself. */
export function blurWorkSize({ width, height }: Size): Size | null {
  const shrink = Math.min(width, height) / BLUR_WORK_SHORT_SIDE;
  if (!(shrink > 1)) return null;
  const even = (side: number) => Math.max(2, Math.round(side / shrink / 2) * 2);
  return { width: even(width), height: even(height) };
}

/** The blurred source over the whole frame, as `[bg]`. */
export function buildBlurBackgroundBase(source: string, renderSize: Size, colourFilter = ''): string {
  const work = blurWorkSize(renderSize);
  const size = work ?? renderSize;
  const enlarge = work ? `,scale=${renderSize.width}:${renderSize.height}:flags=bilinear` : '';
  const sigma = decimalText(backgroundBlurSigma(size));
  return `${source},${cover(size)}${colourFilter},gblur=sigma=${sigma},eq=brightness=-0.08${enlarge}[bg]`;
}

// ---- The square room --------------------------------------------------------------------------------------

export interface SquareRoomOptions extends Size {
  title?: Partial<Pick<TitlePayload, 'mode' | 'line1' | 'text' | 'tagColor'>> | null;
  /** The plan's layout, never a cut's own. */
  layout?: string;
  videoCard?: VideoCard | null;
}

/** Decided once per render: for a fixed title with a hashtag line, or a card that asks for it. */
export function squareRoomOn({ width, height, title, layout, videoCard }: SquareRoomOptions): boolean {
  const wider = width > 0 && height > 0 && height * 9 < width * 16;
  if (layout !== 'square-title' || !wider || title?.mode !== 'fixed') return false;
  // Braces and backslashes are never drawn, so a line of nothing else is empty.
  const hasFirstLine = /[^{}\\\s]/.test(title.line1 ?? title.text ?? '');
  return hasFirstLine && (Boolean(title.tagColor) || videoCard?.titleRoom === true);
}

/** The square's share of the height at 9:16, as an even number of pixels. */
export function squareRoomSide(width: number, height: number): number {
  return Math.min(Math.round(width), 2 * Math.floor((height * 9) / 32));
}

export interface TextColumn {
  x: number;
  width: number;
}

export function squareRoomColumn({ x, y }: PlayRes): TextColumn {
  const side = squareRoomSide(x, y);
  return { x: Math.round((x - side) / 2), width: side };
}

/** The column in which title, brand name and brand mark stand; null without the room. */
export function squareRoomTextColumn(room: boolean | undefined, playRes: PlayRes): TextColumn | null {
  return room === true ? squareRoomColumn(playRes) : null;
}
