/**
 * Decides how many characters a caption line may have, and how many lines a cue gets. It depends on the layout, the
 * caption's style, size and position, the user's own number, and the shape of the frame. Wide frames get a larger font
 * (`getCaptionAspectFontBoost`), and their limit takes that into account.
 */
import { resolveCaptionFontConfig } from '#ass/ass-text.ts';
import { looseNumber } from '#shared/numbers.ts';
import { MAX_CAPTION_SCALE } from '#shared/project/editor-limits.ts';
import type { CaptionTextOptions, PlayRes } from '#shared/render/caption-types.ts';
import { getCaptionFontMetrics } from './caption-font-table.ts';

/**
 * The enlargement of the caption font by the frame's aspect. Other frames have 1. Phones show all upright and square
 * films equally wide, so a lower frame needs larger letters to be read.
 */
const ASPECT_FONT_BOOST = [
  { w: 16, h: 9, boost: 1.56 },
  { w: 4, h: 3, boost: 1.26 },
  { w: 5, h: 4, boost: 1.26 },
  { w: 1, h: 1, boost: 1.3 },
  { w: 4, h: 5, boost: 1.2 },
  { w: 3, h: 4, boost: 1.15 },
];

/** The frame's size, or null when it isn't known. */
function frameOf(playRes: PlayRes | null | undefined): PlayRes | null {
  const x = looseNumber(playRes?.x);
  const y = looseNumber(playRes?.y);
  return x > 0 && y > 0 ? { x, y } : null;
}

/** The frame's size unless it is 9:16, for which all pixel values are defined. */
function otherFrameOf(playRes: PlayRes | null | undefined): PlayRes | null {
  const frame = frameOf(playRes);
  return frame && frame.x * 16 !== frame.y * 9 ? frame : null;
}

function isWideCaptionPlayRes(playRes: PlayRes | null | undefined): boolean {
  const frame = frameOf(playRes);
  return frame !== null && frame.x >= frame.y;
}

/** How many times wider the frame is than a 9:16 frame of the same height. */
function widthFactor(playRes: PlayRes | null | undefined): number {
  const frame = otherFrameOf(playRes);
  return frame ? Math.max(1, (frame.x * 1920) / frame.y / 1080) : 1;
}

export function getCaptionAspectFontBoost(playRes: PlayRes | null | undefined, captionScale = 1): number {
  const frame = otherFrameOf(playRes);
  const row = frame && ASPECT_FONT_BOOST.find(({ w, h }) => frame.x * h === frame.y * w);
  return row ? Math.max(1, Math.min(row.boost, MAX_CAPTION_SCALE / captionScale)) : 1;
}

export function isBottomInfo(
  layout: string | undefined,
  options: Pick<CaptionTextOptions, 'textPositionPreset'>,
): boolean {
  return layout === 'bottom-info' || options.textPositionPreset === 'bottom-info';
}

/** The characters per line on a 9:16 frame, for captions of normal size. */
function layoutBudget(layout: string | undefined, options: CaptionTextOptions): number {
  const { captionStyle: style, captionScale: scale = 1 } = options;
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

/** The width of a Korean letter in the default font, at font size 100. */
const USUAL_LETTER = getCaptionFontMetrics('Pretendard')!.letter;

/** The characters per line on a 9:16 frame. Very large captions have as many as the frame's width allows. */
function portraitBudget(layout: string | undefined, options: CaptionTextOptions): number {
  const budget = layoutBudget(layout, options);
  const { captionStyle, captionScale: scale = 1 } = options;
  if (scale <= 1.25) return budget;
  const fontSize = captionStyle === 'large-bottom' ? 94 : 82;
  const { letter = USUAL_LETTER } = getCaptionFontMetrics(resolveCaptionFontConfig(options).family) ?? {};
  // Handwriting fonts draw smaller letters at the same font size.
  const width = fontSize * scale * Math.min(1, letter / USUAL_LETTER);
  return Math.max(4, Math.min(budget, Math.floor(1100 / width)));
}

export function getCaptionRenderMaxLineChars(
  layout: string | undefined,
  options: CaptionTextOptions = {},
): number {
  if (options.maxLineChars !== undefined) return options.maxLineChars;
  const budget = portraitBudget(layout, options);
  const factor = widthFactor(options.playRes);
  if (factor === 1) return budget;
  // A line takes the same share of the frame's width as on 9:16. The limit keeps a cue from holding more text than
  // there.
  const twoWideLines = options.captionLineMode === 'two' && isWideCaptionPlayRes(options.playRes);
  const cap = twoWideLines ? Math.floor((budget * 4) / 3) : budget * 2;
  const boost = getCaptionAspectFontBoost(options.playRes, options.captionScale);
  // The small addend keeps an exact quotient from being rounded down because of a float error.
  return Math.max(budget, Math.min(cap, Math.floor((budget * factor) / boost + 1e-9)));
}

export function shouldPreferSingleLineCaption(
  layout: string | undefined,
  options: CaptionTextOptions = {},
): boolean {
  const { captionStyle, captionLineMode: mode = 'auto' } = options;
  if (mode !== 'auto') return mode === 'one';
  if (isWideCaptionPlayRes(options.playRes)) return true;
  return captionStyle === 'large-bottom' && !isBottomInfo(layout, options);
}

/** Whether lines may be evened out. Line breaks that the user made stay as they are. */
export function shouldBalanceCaptionLines(text: string, options: CaptionTextOptions = {}): boolean {
  return options.captionLineBalance === true || !text.includes('\n');
}

/** The vertical margin of a caption. A single line at the bottom is placed where the first of two lines would be. */
export function getCaptionEventMarginV(
  { alignment, marginV, linePitch }: { alignment: number; marginV: number; linePitch: number },
  lineCount: number,
): number {
  return alignment <= 3 && lineCount === 1 ? marginV + linePitch : marginV;
}
