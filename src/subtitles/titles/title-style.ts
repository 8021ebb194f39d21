/**
 * Place and size of a fixed title, before its texts are measured. Values are defined on the 1080×1920 grid and scaled
 * to the frame at the end. The lines of a title move together.
 */

import { getPlayResScale, scalePlayResPx } from '#ass/ass-text.ts';
import { getCaptionAspectFontBoost } from '#captions/caption-line-budget.ts';
import type { TextPositionPreset } from '#shared/project/project-types.ts';
import type { PlayRes, TitlePayload, TitleStyleOptions } from '#shared/render/caption-types.ts';
import {
  applyTitleLineSpacing,
  getAssAlignmentFromTitleAlign,
  getTitleSizeScale,
  isWideTitlePlayRes,
  titleHasBothLines,
  titleLineTexts,
  WIDE_TITLE,
  WIDE_TITLE_PRESETS,
  wideTitleAlignment,
} from '../style/text-style.ts';
import { titleLinesOf, withTitleLines } from './title-block.ts';
import { keepTitleLinesInside, liftTitleLines, titleBlockShift } from './title-fit.ts';

/** A title of which some fields may be left at their defaults. */
export type TitleLike = Partial<TitlePayload>;

/** How many pixels one step of the user's vertical shift moves a title. */
export const TITLE_NUDGE_PX = 8;

/** For line 1 and line 2: the upper edges, the highest edges that a shift may reach, and the sizes. */
interface TitlePlace {
  tops: [number, number];
  floors: [number, number];
  sizes: [number, number];
}

const place = (
  tops: TitlePlace['tops'],
  floors: TitlePlace['floors'],
  sizes: TitlePlace['sizes'],
): TitlePlace => ({ tops, floors, sizes });

const PLACES = {
  middle: place([858, 958], [100, 100], [86, 88]),
  bottomInfo: place([1634, 1726], [120, 80], [76, 72]),
  /** In this layout line 2 is above line 1. */
  bottom: place([210, 112], [120, 80], [80, 78]),
  square: place([190, 288], [90, 90], [88, 90]),
  gradient: place([128, 246], [80, 80], [100, 90]),
  aboveWideSource: place([292, 394], [120, 120], [88, 90]),
  aboveTallSource: place([176, 274], [90, 90], [82, 84]),
  other: place([226, 326], [100, 100], [86, 88]),
  wide: place(
    [WIDE_TITLE.line1Y, WIDE_TITLE.line2Y],
    [WIDE_TITLE.floor, WIDE_TITLE.floor],
    [WIDE_TITLE.line1Size, WIDE_TITLE.line2Size],
  ),
} as const;

function placeFor(layout: string, preset: TextPositionPreset, sourceAspect: number): TitlePlace {
  if (preset === 'title-middle-caption-bottom') return PLACES.middle;
  if (layout === 'bottom-info' || preset === 'bottom-info') return PLACES.bottomInfo;
  if (preset === 'title-bottom-caption-top') return PLACES.bottom;
  if (layout === 'square-title') return PLACES.square;
  if (layout === 'top-gradient') return PLACES.gradient;
  if (layout !== 'original-fit') return PLACES.other;
  if (sourceAspect >= 1.2) return PLACES.aboveWideSource;
  return sourceAspect > 0 && sourceAspect < 0.8 ? PLACES.aboveTallSource : PLACES.other;
}

function sizeFactors({ size, line1Size, line2Size, line3Size }: TitleLike): [number, number, number] {
  return [line1Size ?? size, line2Size ?? size, line3Size ?? line2Size ?? size].map(getTitleSizeScale) as [
    number,
    number,
    number,
  ];
}

/** The style on the 1080×1920 grid. Without a `playRes` the title never gets the special place for wide frames. */
function getBaseFixedTitleStyleOptions(
  layout: string,
  title: TitleLike,
  playRes?: PlayRes,
): TitleStyleOptions {
  const { positionPreset: preset = 'title-top-caption-bottom', offsetX = 0, offsetY = 0 } = title;
  const wide =
    playRes && layout !== 'bottom-info' && WIDE_TITLE_PRESETS.includes(preset) && isWideTitlePlayRes(playRes);
  const { tops, floors, sizes } = wide ? PLACES.wide : placeFor(layout, preset, title.sourceAspectRatio ?? 0);
  const nudge = Math.round(offsetY * TITLE_NUDGE_PX);
  const [factor1, factor2] = sizeFactors(title);
  return {
    ...liftTitleLines(tops[0] + nudge, tops[1] + nudge, floors[0], floors[1], titleHasBothLines(title)),
    line1Size: Math.round(sizes[0] * factor1),
    line2Size: Math.round(sizes[1] * factor2),
    alignment: wide ? wideTitleAlignment(title, preset) : getAssAlignmentFromTitleAlign(title.align),
    offsetX,
    ...(wide && {
      edgeX: Math.round(playRes.x * WIDE_TITLE.edge),
      wrapWidth: Math.round(playRes.x * Math.min(WIDE_TITLE.wrap, (title.room ?? 100) / 100)),
      line3Base: WIDE_TITLE.line3Size,
    }),
  };
}

/**
 * The least distance between the tops of two lines, as a share of the upper line's size. Below it their letters touch.
 */
export const MIN_PITCH = 0.92;

/**
 * Moves the lines of a large title apart. The usual places are made for titles of normal size, so large lines would
 * overlap.
 */
function partTitleLines(style: TitleStyleOptions, title: TitleLike): TitleStyleOptions {
  if (!titleHasBothLines(title)) return style;
  const { line1MarginV, line1Size, line2MarginV, line2Size } = style;
  const spacing = Math.max(0, title.lineSpacing ?? 0);
  const below = (top: number, size: number) => top + Math.round(size * MIN_PITCH - spacing);
  return line2MarginV >= line1MarginV
    ? { ...style, line2MarginV: Math.max(line2MarginV, below(line1MarginV, line1Size)) }
    : { ...style, line1MarginV: Math.max(line1MarginV, below(line2MarginV, line2Size)) };
}

/** Places line 3 below the lower one of the other two. `based` is the title before line spacing was applied. */
function placeTitleLine3(
  spaced: TitleStyleOptions,
  based: TitleStyleOptions,
  title: TitleLike,
): TitleStyleOptions {
  const { line1, line2 } = titleLineTexts(title);
  const [, factor2, factor3] = sizeFactors(title);
  const line3Size = Math.round((based.line3Base ?? based.line2Size / factor2) * factor3);

  const upperSize = based.line1MarginV <= based.line2MarginV ? based.line1Size : based.line2Size;
  const pitch = Math.abs(based.line2MarginV - based.line1MarginV) / Math.max(1, upperSize);
  const under2 = line2 && (!line1 || spaced.line2MarginV >= spaced.line1MarginV);
  const [top, size] = under2
    ? [spaced.line2MarginV, spaced.line2Size]
    : [spaced.line1MarginV, spaced.line1Size];
  const gap = Math.round(title.lineSpacing ?? 0);
  const line3MarginV = top + Math.max(Math.round(size * 0.8), Math.round(size * pitch) + gap);

  const shift = titleBlockShift([
    line1 ? spaced.line1MarginV : undefined,
    line2 ? spaced.line2MarginV : undefined,
    line3MarginV,
  ]);
  return {
    ...spaced,
    line1MarginV: spaced.line1MarginV + shift,
    line2MarginV: spaced.line2MarginV + shift,
    line3MarginV: line3MarginV + shift,
    line3Size,
  };
}

/** Titles in the corner of a wide frame have sizes of their own, which are a little small beside its captions. */
const CORNER_BOOST = 1.12;

/**
 * Scales a title to the frame's grid. On lower frames its letters are enlarged as those of captions are, from the upper
 * edge down. A title with hashtags is as large as they leave room for, and one without a room on a wide frame keeps its
 * size.
 */
function scaleTitleStyle(
  style: TitleStyleOptions,
  playRes: PlayRes | undefined,
  { tagColor, room }: TitleLike,
): TitleStyleOptions {
  const scale = getPlayResScale(playRes);
  if (scale === 1) return style;
  const boost = getCaptionAspectFontBoost(playRes);
  const wideBoost = style.edgeX === undefined ? boost : CORNER_BOOST;
  const isWide = playRes && isWideTitlePlayRes(playRes);
  const grow = tagColor || (isWide && !room) ? 1 : isWide ? wideBoost : boost;
  const lines = titleLinesOf(style);
  const first = Math.min(...lines.map(({ top }) => top));
  return withTitleLines(
    style,
    lines.map(({ size, top }) => ({
      size: Math.max(8, scalePlayResPx(size * grow, scale)),
      top: scalePlayResPx(first + (top - first) * grow, scale),
    })),
  );
}

/** The style on the frame's grid. A title in a text column is placed as on a 9:16 frame. */
export function getFixedTitleStyleOptions(
  layout: string,
  title: TitleLike,
  playRes?: PlayRes,
  inColumn = false,
): TitleStyleOptions {
  const placed = getBaseFixedTitleStyleOptions(layout, title, inColumn ? undefined : playRes);
  const based = partTitleLines(placed, title);
  const spaced = applyTitleLineSpacing(based, title.lineSpacing);
  if (titleLineTexts(title).line3)
    return scaleTitleStyle(placeTitleLine3(spaced, based, title), playRes, title);
  const inside = titleHasBothLines(title)
    ? { ...spaced, ...keepTitleLinesInside(spaced.line1MarginV, spaced.line2MarginV) }
    : spaced;
  return scaleTitleStyle(inside, playRes, title);
}
