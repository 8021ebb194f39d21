/**
 * Cleans the settings for the look of captions and titles, before the document, the filters and the cards use them.
 * Defaults give the plain look, so settings that the user never touched change nothing. Lengths are pixels of the
 * 1080×1920 grid unless a `playRes` is given.
 */

import { normalizeOverlayText } from '#ass/ass-text.ts';
import { alignmentCell, captionAnchor } from '#ass/caption-decoration.ts';
import { normalizeCaptionStyle, normalizeTextPositionPreset } from '#captions/caption-chunks.ts';
import type { LinePosition } from '#captions/caption-line-split.ts';
import { clamp, looseNumber } from '#shared/numbers.ts';
import {
  CAPTION_BACKGROUNDS,
  TITLE_ALIGNS,
  TITLE_BACKGROUNDS,
  TITLE_SIZE_PERCENT,
  TITLE_SIZES,
  VIDEO_TONES,
} from '#shared/project/project-types.ts';
import type {
  CaptionStyleOptions,
  PlayRes,
  TextPositionPreset,
  TitleStyleOptions,
} from '#shared/render/caption-types.ts';

// ---- Choices ----------------------------------------------------------------------------------------------

/** Makes a function that reads a choice. A value outside the list becomes the default. */
function choiceOf<Choice extends string>(choices: readonly Choice[], fallback: NoInfer<Choice>) {
  return (value: unknown): Choice => choices.find((choice) => choice === value) ?? fallback;
}

/** Which part of the clip a preview shows; "quick" is its first seconds. */
export const normalizePreviewMode = choiceOf(['quick', 'segment', 'full'], 'quick');
export const normalizeCaptionBackground = choiceOf(CAPTION_BACKGROUNDS, 'none');
export const normalizeTitleBackground = choiceOf(TITLE_BACKGROUNDS, 'none');
export const normalizeVideoTone = choiceOf(VIDEO_TONES, 'original');
export const normalizeTitleSize = choiceOf(TITLE_SIZES, 'normal');
export const normalizeTitleAlign = choiceOf(TITLE_ALIGNS, 'center');

export function normalizeLetterSpacing(value: unknown): number {
  const spacing = looseNumber(value);
  return Number.isFinite(spacing) ? clamp(Math.round(spacing), -10, 30) + 0 : 0;
}

/** A title's size in percent; null when the user didn't choose one. */
export function normalizeTitleScale(value: unknown): number | null {
  const percent = value === null || value === '' ? Number.NaN : looseNumber(value);
  return Number.isFinite(percent) ? clamp(Math.round(percent), 50, 200) : null;
}

/** The size factor for a percentage or the name of a size. */
export function getTitleSizeScale(value: unknown): number {
  const percent =
    typeof value === 'number' ? normalizeTitleScale(value) : TITLE_SIZE_PERCENT[normalizeTitleSize(value)];
  return (percent ?? 100) / 100;
}

/** A shift in the user's steps, limited to `limit` in both directions. */
export function normalizeOffsetPercent(value: unknown, limit = 20): number {
  const offset = looseNumber(value);
  const reach = limit > 0 ? limit : 20;
  return Number.isFinite(offset) ? clamp(offset, -reach, reach) : 0;
}

// ---- Caption ----------------------------------------------------------------------------------------------

/** The height of a caption line relative to its font size. */
const CAPTION_LINE_HEIGHT = 1.25;
export const CAPTION_SAFE_BOTTOM = 80;
const CAPTION_SAFE_TOP = 120;

/** The chosen height of the caption's middle, from 0 (bottom) to 100 (top). Null keeps the layout's place. */
export function normalizeCaptionPositionY(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) ? clamp(value, 0, 100) : null;
}

/** Whether captions have their own background. Such captions keep their colours on a light canvas. */
export function isBoxedCaption(captionStyle: unknown, captionBackground: unknown): boolean {
  return (
    ['box', 'square-card'].includes(normalizeCaptionStyle(captionStyle)) ||
    normalizeCaptionBackground(captionBackground) !== 'none'
  );
}

export function getAssAlignmentFromCaptionPosition(preset: unknown): 2 | 8 {
  return normalizeTextPositionPreset(preset) === 'title-bottom-caption-top' ? 8 : 2;
}

type CaptionPlace = Pick<CaptionStyleOptions, 'alignment' | 'marginL' | 'marginR'>;

/**
 * The anchor of a caption event. `eventMarginV` is the event's own margin, since one line is placed higher than two.
 */
export function getCaptionAnchor(
  { alignment, marginL, marginR }: CaptionPlace,
  eventMarginV: number,
  playRes?: PlayRes,
): LinePosition {
  return {
    alignment: alignmentCell(alignment).alignment,
    ...captionAnchor({
      alignment,
      marginL,
      marginR,
      marginV: eventMarginV,
      playResX: playRes?.x || 1080,
      playResY: playRes?.y || 1920,
    }),
  };
}

/** Places the middle of a two-line caption at the chosen height. A bar stays at the bottom. */
export function applyCaptionPosition(
  options: CaptionStyleOptions,
  positionY: number | null,
  captionBackground: unknown,
): CaptionStyleOptions {
  if (positionY === null || normalizeCaptionBackground(captionBackground) === 'bar') return options;
  const block = Math.round(options.fontSize * CAPTION_LINE_HEIGHT * 2);
  const centre = Math.round((1920 * positionY) / 100);
  const marginV = Math.min(
    1920 - CAPTION_SAFE_TOP - block,
    Math.max(CAPTION_SAFE_BOTTOM, centre - Math.round(block / 2)),
  );
  return { ...options, alignment: 2, marginV };
}

// ---- Title ------------------------------------------------------------------------------------------------

/**
 * The title on wide frames: unscaled sizes, upper edges before the user's shift, and the highest edge that a shift may
 * reach. `edge` and `wrap` are shares of the frame's width: the distance from the side, and the width at which rows
 * wrap.
 */
export const WIDE_TITLE = Object.freeze({
  line1Size: 100,
  line2Size: 114,
  line3Size: 79,
  line1Y: 249,
  line2Y: 370,
  floor: 96,
  edge: 0.05,
  wrap: 0.45,
});

/** The position presets with which a title on a wide frame looks like that. */
export const WIDE_TITLE_PRESETS: readonly TextPositionPreset[] = [
  'title-top-caption-bottom',
  'title-top-caption-video',
  'title-top-left-caption-bottom',
  'title-top-right-caption-bottom',
];

/** Whether the frame is 16:9, 4:3 or 5:4. */
export function isWideTitlePlayRes(playRes: PlayRes): boolean {
  return playRes.x > 0 && playRes.y > 0 && playRes.x >= 1.2 * playRes.y;
}

export function getAssAlignmentFromTitleAlign(value: unknown): 7 | 8 | 9 {
  return ({ left: 7, center: 8, right: 9 } as const)[normalizeTitleAlign(value)];
}

/** On a wide frame the title is at the right, unless the preset or the user puts it at the left. */
export function wideTitleAlignment(title: { align?: unknown }, positionPreset: unknown): 7 | 9 {
  if (positionPreset === 'title-top-left-caption-bottom') return 7;
  if (positionPreset === 'title-top-right-caption-bottom') return 9;
  return title.align === 'left' ? 7 : 9;
}

interface TitleTexts {
  mode?: unknown;
  line1?: unknown;
  line2?: unknown;
  line3?: unknown;
  /** The names of lines 1 and 2 in older payloads. */
  text?: unknown;
  accentText?: unknown;
}

/** The cleaned texts of a title's lines. An empty line isn't drawn. */
export function titleLineTexts(title: TitleTexts): { line1: string; line2: string; line3: string } {
  const line1 = normalizeOverlayText(title.line1 ?? title.text);
  const line2 = normalizeOverlayText(title.line2 ?? title.accentText);
  const third = title.mode === 'fixed' && (line1 || line2);
  return { line1, line2, line3: third ? normalizeOverlayText(title.line3) : '' };
}

/** Whether a third line is drawn. It needs at least one other line. */
export function titleHasLine3(title: TitleTexts): boolean {
  return titleLineTexts(title).line3 !== '';
}

/** Whether both of the first two lines have text. They then move together. */
export function titleHasBothLines(title: TitleTexts): boolean {
  const { line1, line2 } = titleLineTexts(title);
  return line1 !== '' && line2 !== '';
}

/** Changes the distance between the two lines by moving the lower one. They never overlap. */
export function applyTitleLineSpacing(style: TitleStyleOptions, lineSpacing: unknown): TitleStyleOptions {
  const gap = Math.round(looseNumber(lineSpacing)) || 0;
  if (gap === 0) return style;
  const lowered = (upperTop: number, upperSize: number, lowerTop: number) =>
    Math.max(upperTop + Math.round(upperSize * 0.8), lowerTop + gap);
  const { line1MarginV, line1Size, line2MarginV, line2Size } = style;
  return line2MarginV >= line1MarginV
    ? { ...style, line2MarginV: lowered(line1MarginV, line1Size, line2MarginV) }
    : { ...style, line1MarginV: lowered(line2MarginV, line2Size, line1MarginV) };
}
