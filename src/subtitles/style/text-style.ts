/**
 * Rules for the place and size of captions and titles. Lengths are pixels of the 1080×1920 grid unless a `playRes` is
 * given.
 */

import { alignmentCell, captionAnchor } from '#ass/caption-decoration.ts';
import type { LinePosition } from '#captions/caption-line-split.ts';
import { TITLE_SIZE_PERCENT, type TitleLine, type TitleSize } from '#shared/project/project-types.ts';
import type {
  CaptionRenderOptions,
  CaptionStyleOptions,
  PlayRes,
  TextPositionPreset,
  TitlePayload,
  TitleStyleOptions,
} from '#shared/render/caption-types.ts';
import type { TitleLike } from '../titles/title-style.ts';

// ---- Caption ----------------------------------------------------------------------------------------------

/** The height of a caption line relative to its font size. */
const CAPTION_LINE_HEIGHT = 1.25;
export const CAPTION_SAFE_BOTTOM = 80;
const CAPTION_SAFE_TOP = 120;

/** Whether captions have their own background. Such captions keep their colours on a light canvas. */
export function isBoxedCaption({
  captionStyle,
  captionBackground = 'none',
}: Pick<CaptionRenderOptions, 'captionStyle' | 'captionBackground'>): boolean {
  return captionStyle === 'box' || captionStyle === 'square-card' || captionBackground !== 'none';
}

export function getAssAlignmentFromCaptionPosition(preset: TextPositionPreset | undefined): 2 | 8 {
  return preset === 'title-bottom-caption-top' ? 8 : 2;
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

/**
 * Places the middle of a two-line caption at the chosen height, from 0 (bottom) to 100 (top). A bar stays at the
 * bottom.
 */
export function applyCaptionPosition(
  options: CaptionStyleOptions,
  positionY: number | undefined,
  captionBackground: CaptionRenderOptions['captionBackground'],
): CaptionStyleOptions {
  if (positionY === undefined || captionBackground === 'bar') return options;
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

export function getAssAlignmentFromTitleAlign(align: TitlePayload['align'] = 'center'): 7 | 8 | 9 {
  return ({ left: 7, center: 8, right: 9 } as const)[align];
}

/** The size factor for a percentage or the name of a size. */
export function getTitleSizeScale(size: number | TitleSize = 'normal'): number {
  return (typeof size === 'number' ? size : TITLE_SIZE_PERCENT[size]) / 100;
}

/** On a wide frame the title is at the right, unless the preset or the user puts it at the left. */
export function wideTitleAlignment(
  title: Pick<TitleLike, 'align'>,
  positionPreset: TextPositionPreset | undefined,
): 7 | 9 {
  if (positionPreset === 'title-top-left-caption-bottom') return 7;
  if (positionPreset === 'title-top-right-caption-bottom') return 9;
  return title.align === 'left' ? 7 : 9;
}

/** The texts of a title's lines. An empty line isn't drawn, and the third one needs another. */
export function titleLineTexts({
  mode,
  line1 = '',
  line2 = '',
  line3 = '',
}: TitleLike): Record<TitleLine, string> {
  return { line1, line2, line3: mode === 'fixed' && (line1 || line2) ? line3 : '' };
}

/** Whether both of the first two lines have text. They then move together. */
export const titleHasBothLines = ({ line1, line2 }: TitleLike) => Boolean(line1 && line2);

/** Changes the distance between the two lines by moving the lower one. They never overlap. */
export function applyTitleLineSpacing(style: TitleStyleOptions, lineSpacing = 0): TitleStyleOptions {
  const gap = Math.round(lineSpacing);
  if (gap === 0) return style;
  const lowered = (upperTop: number, upperSize: number, lowerTop: number) =>
    Math.max(upperTop + Math.round(upperSize * 0.8), lowerTop + gap);
  const { line1MarginV, line1Size, line2MarginV, line2Size } = style;
  return line2MarginV >= line1MarginV
    ? { ...style, line2MarginV: lowered(line1MarginV, line1Size, line2MarginV) }
    : { ...style, line1MarginV: lowered(line2MarginV, line2Size, line1MarginV) };
}
