/**
 * How many characters a caption line may hold, and how many lines a cue gets: from the layout, the caption's
 * style, scale and place, a number the user picked, and the shape of the frame. Wide frames get a bigger caption
 * font (`getCaptionAspectFontBoost`) and a wider budget; the two belong together.
 */
import { resolveCaptionFontConfig } from '#ass/ass-text.ts';
import { clamp, looseNumber } from '#shared/numbers.ts';
import {
  CAPTION_LINE_MODES,
  CAPTION_STYLES,
  type CaptionStyle,
  TEXT_POSITION_PRESETS,
  type TextPositionPreset,
} from '#shared/project/project-types.ts';
import type { CaptionLineMode, CaptionTextOptions, PlayRes } from '#shared/render/caption-types.ts';
import { getCaptionFontMetrics } from './caption-font-table.ts';

/** The budgets that may be picked by hand. */
export const MIN_CAPTION_LINE_CHARS = 6;
export const MAX_CAPTION_LINE_CHARS = 30;
/** Top of the caption scale, also after the font boost of wide frames. */
const MAX_CAPTION_SCALE = 2.5;
const MIN_CAPTION_SCALE = 0.75;

/** Caption font factor by frame, width to height; 1 for every other frame. */
const ASPECT_FONT_BOOST = [
  { w: 16, h: 9, boost: 1.56 },
  { w: 4, h: 3, boost: 1.26 },
  { w: 5, h: 4, boost: 1.26 },
];

function memberOf<Member extends string>(
  members: readonly Member[],
  value: unknown,
  fallback: Member,
): Member {
  return members.find((member) => member === value) ?? fallback;
}

export function normalizeCaptionLineMode(value: unknown): CaptionLineMode {
  return memberOf(CAPTION_LINE_MODES, value, 'auto');
}

export function normalizeCaptionStyle(value: unknown): CaptionStyle {
  return memberOf(CAPTION_STYLES, value, 'outline');
}

export function normalizeTextPositionPreset(value: unknown): TextPositionPreset {
  return memberOf(TEXT_POSITION_PRESETS, value, 'title-top-caption-bottom');
}

export function normalizeCaptionScale(value: unknown): number {
  return clamp(looseNumber(value) || 1, MIN_CAPTION_SCALE, MAX_CAPTION_SCALE);
}

/** The frame's size when there is one. */
function frameOf(playRes: PlayRes | null | undefined): PlayRes | null {
  const x = looseNumber(playRes?.x);
  const y = looseNumber(playRes?.y);
  return x > 0 && y > 0 ? { x, y } : null;
}

/** The frame when it is another than 9:16, on which every pixel of the writer is set. */
function otherFrameOf(playRes: PlayRes | null | undefined): PlayRes | null {
  const frame = frameOf(playRes);
  return frame && frame.x * 16 !== frame.y * 9 ? frame : null;
}

function isWideCaptionPlayRes(playRes: PlayRes | null | undefined): boolean {
  const frame = frameOf(playRes);
  return frame !== null && frame.x >= frame.y;
}

/** How much wider a frame is than one of 9:16 of the same height. */
function widthFactor(playRes: PlayRes | null | undefined): number {
  const frame = otherFrameOf(playRes);
  return frame ? Math.max(1, (frame.x * 1920) / frame.y / 1080) : 1;
}

export function getCaptionAspectFontBoost(
  playRes: PlayRes | null | undefined,
  captionScale: unknown,
): number {
  const frame = otherFrameOf(playRes);
  const row = frame && ASPECT_FONT_BOOST.find(({ w, h }) => frame.x * h === frame.y * w);
  return row ? Math.max(1, Math.min(row.boost, MAX_CAPTION_SCALE / normalizeCaptionScale(captionScale))) : 1;
}

function isBottomInfo(layout: unknown, options: CaptionTextOptions): boolean {
  return layout === 'bottom-info' || options.textPositionPreset === 'bottom-info';
}

/** The budget of a 9:16 frame for captions of ordinary size. */
function layoutBudget(layout: unknown, options: CaptionTextOptions): number {
  const style = normalizeCaptionStyle(options.captionStyle);
  const scale = normalizeCaptionScale(options.captionScale);
  const boxed = style === 'box' || style === 'square-card';
  if (isBottomInfo(layout, options)) {
    if (style === 'large-bottom' || scale >= 1.18) return 9;
    return boxed ? 11 : 12;
  }
  if (style === 'large-bottom') {
    if (scale >= 1.18) return 10;
    if (scale >= 1.08) return 11;
    return scale >= 0.95 ? 12 : 14;
  }
  if (layout === 'square-title') return boxed ? 11 : 12;
  if (layout === 'top-gradient') return scale >= 1.1 ? 9 : 10;
  return scale >= 1.1 ? 11 : 12;
}

/** Width of a letter of the usual font, at font size 100. */
const USUAL_LETTER = getCaptionFontMetrics('Pretendard')!.letter;

/** The budget of a 9:16 frame. Very large captions hold what the frame's width leaves them. */
function portraitBudget(layout: unknown, options: CaptionTextOptions): number {
  const budget = layoutBudget(layout, options);
  const scale = normalizeCaptionScale(options.captionScale);
  if (scale <= 1.25) return budget;
  const fontSize = normalizeCaptionStyle(options.captionStyle) === 'large-bottom' ? 94 : 82;
  const { letter = USUAL_LETTER } = getCaptionFontMetrics(resolveCaptionFontConfig(options).family) ?? {};
  // Handwriting is small for its font size.
  const width = fontSize * scale * Math.min(1, letter / USUAL_LETTER);
  return Math.max(4, Math.min(budget, Math.floor(1100 / width)));
}

export function getCaptionRenderMaxLineChars(layout: unknown, options: CaptionTextOptions = {}): number {
  const picked = options.maxLineChars;
  if (
    Number.isInteger(picked) &&
    Number(picked) >= MIN_CAPTION_LINE_CHARS &&
    Number(picked) <= MAX_CAPTION_LINE_CHARS
  ) {
    return Number(picked);
  }
  const budget = portraitBudget(layout, options);
  const factor = widthFactor(options.playRes);
  if (factor === 1) return budget;
  // A line takes the same share of the frame as on 9:16, but a screen never shows more text than there.
  const twoWideLines =
    normalizeCaptionLineMode(options.captionLineMode) === 'two' && isWideCaptionPlayRes(options.playRes);
  const cap = twoWideLines ? Math.floor((budget * 4) / 3) : budget * 2;
  const boost = getCaptionAspectFontBoost(options.playRes, options.captionScale);
  // The addend keeps exact quotients from coming out one short.
  return Math.max(budget, Math.min(cap, Math.floor((budget * factor) / boost + 1e-9)));
}

export function shouldPreferSingleLineCaption(layout: unknown, options: CaptionTextOptions = {}): boolean {
  const mode = normalizeCaptionLineMode(options.captionLineMode);
  if (mode !== 'auto') return mode === 'one';
  if (isWideCaptionPlayRes(options.playRes)) return true;
  return normalizeCaptionStyle(options.captionStyle) === 'large-bottom' && !isBottomInfo(layout, options);
}

/** Lines that a person broke by hand stay as they are. */
export function shouldBalanceCaptionLines(text: unknown, options: CaptionTextOptions = {}): boolean {
  return options.captionLineBalance === true || !String(text ?? '').includes('\n');
}

/** A single line at the bottom stands where the first of two lines would. */
export function getCaptionEventMarginV(
  style: { alignment?: unknown; marginV?: unknown; linePitch?: unknown },
  lineCount: number,
): number {
  const margin = looseNumber(style.marginV) || 0;
  const atBottom = [1, 2, 3, 'bottom'].includes(style.alignment as number | string);
  return atBottom && lineCount === 1 ? margin + (looseNumber(style.linePitch) || 0) : margin;
}
