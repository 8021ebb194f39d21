/** Writes, measures and fits a single text. */

import { fixedText } from '#shared/numbers.ts';
import { textWidth } from '../kit/font-widths.ts';
import { type EventTimes, type MotionKit, placeTag } from '../kit/motion-kit.ts';
import { whole } from '../kit/paths.ts';
import { lacksSpaces, tearsAmount, tearsWord, trackingWidth } from '../kit/texts.ts';
import { appear } from './keyframes.ts';
import { INFO_FONTS, RATIO, WHITE } from './looks.ts';

export interface Fragment {
  text: string;
  tags?: string;
}
/** A text, or its fragments when single words have their own tags. */
export type Parts = string | readonly Fragment[];

const fragmentsOf = (parts: Parts): readonly Fragment[] =>
  typeof parts === 'string' ? [{ text: parts }] : parts;

export const plain = (parts: Parts) =>
  fragmentsOf(parts)
    .map(({ text }) => text)
    .join('');

export const blur = (width: number) => whole`\\blur${width}`;

/** Draws an outline that is at least one pixel wide. */
export const stroke = (k: MotionKit, color: string, width: number) =>
  whole`\\3c${k.ass(color)}\\bord${Math.max(1, width)}`;

/** Draws a sharp shadow. */
export const drop = (k: MotionKit, color: string, dx: number, dy: number) =>
  whole`\\4c${k.ass(color)}\\xshad${dx}\\yshad${dy}`;

export const tracking = (px: number, ratio = RATIO.tracking) => `\\fsp${fixedText(px * ratio, 1)}`;

/** Draws a soft dark halo around text that stands directly on the video. */
export function halo(k: MotionKit, px: number, strength = '78'): string {
  const share = (ratio: number) => Math.max(1, px * ratio);
  const surround = stroke(k, '#000000', share(0.08)) + blur(share(0.1));
  return whole`${surround}\\4c&H000000&\\shad0\\yshad${share(0.04)}\\3a&H${strength}&`;
}

export interface EmitOptions extends EventTimes {
  an?: number;
  color?: string;
  tags?: string;
}

/** Writes one text event. */
export function emit(
  k: MotionKit,
  x: number,
  y: number,
  parts: Parts,
  px: number,
  options: EmitOptions = {},
): void {
  const { an = 5, color = WHITE, tags = '' } = options;
  // Escaping removes spaces at the ends, so the space between two fragments is added again.
  const body = fragmentsOf(parts).map(
    ({ text, tags: own }) => (own ? `{${own}}` : '') + (/^\s/.test(text) ? ' ' : '') + k.esc(text),
  );
  k.event(whole`\\an${an}${placeTag(x, y, tags)}\\fs${px}\\1c${k.ass(color)}${tags}`, body.join(''), options);
}

/** Colours the last word when there are several. */
export function emphasizeLast(k: MotionKit, row: string, color: string): Parts {
  const at = row.lastIndexOf(' ');
  return at > 0 ? [{ text: row.slice(0, at) }, { text: row.slice(at), tags: `\\1c${k.ass(color)}` }] : row;
}

/** Returns the width at font size 1 in Pretendard Black, the widest of the three weights. */
export const infoEm = (text = '', font = INFO_FONTS.title) => textWidth(font, text, 1);

export const infoWidth = (text: string, px: number, track = 0, font = INFO_FONTS.title) =>
  infoEm(text, font) * px + trackingWidth(text, px, track);

/** Smallest font size in units. */
const SMALLEST = 10;
/** Size in units below which a text can't be read on a phone. */
export const READABLE = 30;

/** Returns the font size of one line: `base` units, or less until it fits. */
export function infoFit(
  k: MotionKit,
  text: string,
  base: number,
  maxW: number,
  { track = 0, font = INFO_FONTS.title } = {},
): number {
  const isTooWide = (px: number) => infoWidth(text, px, track, font) > maxW;
  let px = base * k.U;
  if (!isTooWide(px)) return px;
  while (px > SMALLEST * k.U && isTooWide(px)) px *= 0.95;
  // Font sizes are whole numbers, and rounding up would make the text too wide again.
  return Math.floor(px);
}

/** Returns font size and rows of a text that may be broken: `base` units, or less until there are few enough rows. */
export function infoWrap(
  k: MotionKit,
  text: string,
  base: number,
  maxW: number,
  maxRows = 2,
  { track = 0, font = INFO_FONTS.title } = {},
): { px: number; rows: string[] } {
  for (let px = base * k.U; ; px *= 0.94) {
    const widthOf = (row: string) => infoWidth(row, px, track, font);
    const rows = k.wrapRows(text, maxW, widthOf);
    const tears = tearsAmount(rows) || (px > READABLE * k.U && !lacksSpaces(text) && tearsWord(text, rows));
    const isWhole = rows.every((row) => widthOf(row) <= maxW) && !tears;
    const fits = rows.length <= maxRows && isWhole;
    if (fits || !(px > SMALLEST * k.U)) return { px, rows };
  }
}

export interface InfoTextOptions extends EmitOptions {
  font?: keyof typeof INFO_FONTS;
  /** Replaces `font`, for a font that isn't in the list. */
  fontTag?: string;
  track?: number;
  /** Adds the halo for text directly on the video. */
  shade?: boolean;
  delay?: number;
  fade?: number;
}

/** Writes one line in Pretendard that fades in. It is positioned by its top left unless `an` says otherwise. */
export function infoText(
  k: MotionKit,
  x: number,
  y: number,
  body: Parts,
  px: number,
  options: InfoTextOptions = {},
): void {
  const { font = 'body', an = 7, tags = '', track = 0, shade = false, delay = 0, fade = 160 } = options;
  const shown = shade
    ? halo(k, px) + appear(k, delay, fade, { line: '78', shadow: '90' })
    : `\\bord0\\shad0${appear(k, delay, fade)}`;
  const spacing = track === 0 ? '' : tracking(px, track);
  emit(k, x, y, body, px, {
    ...options,
    an,
    tags: (options.fontTag ?? INFO_FONTS[font]) + spacing + shown + tags,
  });
}
