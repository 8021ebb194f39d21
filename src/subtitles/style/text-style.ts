/**
 * Settles the loose look fields of captions and titles before the document, the filters and the cards use them.
 * Every default is the plain look, so a choice the user never made changes nothing. Lengths are pixels of the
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

/** A reader of one choice: a value outside the list is the default, the list's named member. */
function choiceOf<Choice extends string>(choices: readonly Choice[], fallback: NoInfer<Choice>) {
  return (value: unknown): Choice => choices.find((choice) => choice === value) ?? fallback;
}

/** How much of the body a preview covers; "quick" is its first seconds. */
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

/** A title's size in percent; null when none was chosen. */
export function normalizeTitleScale(value: unknown): number | null {
  const percent = value === null || value === '' ? Number.NaN : looseNumber(value);
  return Number.isFinite(percent) ? clamp(Math.round(percent), 50, 200) : null;
}

/** The factor of a percentage or a size name. */
export function getTitleSizeScale(value: unknown): number {
  const percent =
    typeof value === 'number' ? normalizeTitleScale(value) : TITLE_SIZE_PERCENT[normalizeTitleSize(value)];
  return (percent ?? 100) / 100;
}

/** A nudge in the user's steps, at most `limit` to each side. */
export function normalizeOffsetPercent(value: unknown, limit = 20): number {
  const offset = looseNumber(value);
  const reach = limit > 0 ? limit : 20;
  return Number.isFinite(offset) ? clamp(offset, -reach, reach) : 0;
}

// ---- Caption ----------------------------------------------------------------------------------------------

/** Height of a caption line against its font size. */
const CAPTION_LINE_HEIGHT = 1.25;
export const CAPTION_SAFE_BOTTOM = 80;
const CAPTION_SAFE_TOP = 120;

/** The chosen middle of the caption block, 0 (bottom) to 100 (top); null keeps the layout's place. */
export function normalizeCaptionPositionY(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) ? clamp(value, 0, 100) : null;
}

/** Whether captions bring their own background. Such captions keep their colours on a light canvas. */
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

/** Where a caption event stands. `eventMarginV` is the event's own: one line stands higher than two. */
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

/** Puts the middle of a two-line caption at the chosen height. A bar stays at the bottom. */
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
 * The title of wide frames: base sizes, top edges before the user's nudge, and the highest edge a nudge may
 * reach. `edge` and `wrap` are shares of the frame's width: distance from the side, and where rows fold.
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

/** The presets whose title looks like that on a wide frame. */
export const WIDE_TITLE_PRESETS: readonly TextPositionPreset[] = [
  'title-top-caption-bottom',
  'title-top-caption-video',
  'title-top-left-caption-bottom',
  'title-top-right-caption-bottom',
];

/** 16:9, 4:3 and 5:4. */
export function isWideTitlePlayRes(playRes: PlayRes): boolean {
  return playRes.x > 0 && playRes.y > 0 && playRes.x >= 1.2 * playRes.y;
}

export function getAssAlignmentFromTitleAlign(value: unknown): 7 | 8 | 9 {
  return ({ left: 7, center: 8, right: 9 } as const)[normalizeTitleAlign(value)];
}

/** A wide frame's title stands at the right unless the user wants it left. */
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
  /** Names of lines 1 and 2 in older payloads. */
  text?: unknown;
  accentText?: unknown;
}

/** The cleaned texts of a title's lines; an empty one isn't drawn. */
export function titleLineTexts(title: TitleTexts): { line1: string; line2: string; line3: string } {
  const line1 = normalizeOverlayText(title.line1 ?? title.text);
  const line2 = normalizeOverlayText(title.line2 ?? title.accentText);
  const third = title.mode === 'fixed' && (line1 || line2);
  return { line1, line2, line3: third ? normalizeOverlayText(title.line3) : '' };
}

/** A third line alone makes no title. */
export function titleHasLine3(title: TitleTexts): boolean {
  return titleLineTexts(title).line3 !== '';
}

/** Two lines move as one block; a single one is kept inside the frame by itself. */
export function titleHasBothLines(title: TitleTexts): boolean {
  const { line1, line2 } = titleLineTexts(title);
  return line1 !== '' && line2 !== '';
}

/** Moves the lower line away from the upper one, or towards it until they would touch. */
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
