/**
 * Adjusts size and place of a title's lines to their texts. Lines stay together and inside the frame, fill the width
 * when the user chose that, and never reach into the video. The caller provides functions that measure the lines; a
 * line without one keeps its size and place.
 */

import { clamp } from '#shared/numbers.ts';
import type { TitleLineMeasure, TitleStyleOptions } from '#shared/render/caption-types.ts';
import { type TitleLine, titleLinesOf, withTitleLines } from './title-block.ts';

export { hasLine3 } from './title-block.ts';

const TITLE_FIT_MAX_SCALE = 2.4;
const TITLE_FIT_MIN_SCALE = 0.6;
/** The distance from one row's top to the next, relative to the upper row's size, where nothing else limits it. */
export const MAX_PITCH = 1.08;
/** The highest and the lowest allowed top edge of a line, on the 1080×1920 grid. */
const TITLE_TOP_EDGE = 60;
const TITLE_BOTTOM_EDGE = 1820;

const MIN_SIZE = 8;
/** The fonts were measured at the captions' scale of 103 %, but titles are drawn at 100 %. */
const METRIC_SCALE_X = 1.03;

export type TitleMeasures = readonly (TitleLineMeasure | null)[];

/** The horizontal room for a title. */
export interface TitleWidth {
  playResX: number;
  margin: number;
  /** The letter spacing. */
  spacing?: number;
  /** The width that outlines and other decoration add on each side. */
  outline?: number;
}

// ---- Width ------------------------------------------------------------------------------------------------

const gapsOf = (text: string, spacing: number) => spacing * Math.max(0, Array.from(text).length - 1);

export function lineWidth(line: TitleLineMeasure, size: number, spacing: number): number {
  const ems = line.measure(line.text) / line.upem;
  return ems * (line.emPx / 100 / METRIC_SCALE_X) * size + gapsOf(line.text, spacing);
}

export function usableWidth({ playResX, margin, outline = 0 }: TitleWidth): number {
  return Math.max(1, playResX - 2 * margin - 2 * outline);
}

/**
 * The font size at which a text fills the width. It is rounded down, so that the last letter stays inside the margin.
 */
export function fitSize(
  line: TitleLineMeasure,
  size: number,
  available: number,
  spacing: number,
  minScale = TITLE_FIT_MIN_SCALE,
): number {
  const width = lineWidth(line, size, spacing);
  if (!(width > 0)) return size;
  const gaps = gapsOf(line.text, spacing);
  return Math.floor(size * clamp((available - gaps) / (width - gaps), minScale, TITLE_FIT_MAX_SCALE));
}

/** The share of a row's empty edges in which no letter is drawn. Some letters are taller than the measured one. */
const SURELY_EMPTY = 0.6;

/** How much of the first row's top and of the last row's bottom is empty, as shares of their sizes. */
export function blankEdgesOf(measures: TitleMeasures): { above: number; below: number } {
  const drawn = measures.filter((measure) => measure !== null);
  const [top, bottom] = [drawn.at(0)?.ink?.top ?? 0, drawn.at(-1)?.ink?.bottom ?? 1];
  return { above: SURELY_EMPTY * top, below: SURELY_EMPTY * (1 - bottom) };
}

/** The distance from the top of one row to the top of the row `count` further down. */
export const rowPitch = (size: number, count = 1, pitch = MAX_PITCH) => Math.round(count * size * pitch);

export const shrinkSize = (size: number, ratio: number) =>
  ratio === 1 ? size : Math.max(MIN_SIZE, Math.round(size * ratio));

/** The factor by which a block must shrink to end at `floorY`; 1 when it already does. */
export function shrinkRatio(top: number, bottom: number, floorY: number | null): number {
  return floorY !== null && bottom > floorY && bottom > top ? (floorY - top) / (bottom - top) : 1;
}

// ---- The block of lines -----------------------------------------------------------------------------------

/** How far a block must move to stay inside the frame. If it is too tall, its top line takes precedence. */
export function titleBlockShift(tops: readonly (number | undefined)[]): number {
  const known = tops.filter((top): top is number => Number.isFinite(top));
  if (known.length === 0) return 0;
  const up = Math.min(0, TITLE_BOTTOM_EDGE - Math.max(...known));
  return Math.max(up, TITLE_TOP_EDGE - Math.min(...known));
}

type TwoTops = Pick<TitleStyleOptions, 'line1MarginV' | 'line2MarginV'>;

export function keepTitleLinesInside(top1: number, top2: number): TwoTops {
  const shift = titleBlockShift([top1, top2]);
  return { line1MarginV: top1 + shift, line2MarginV: top2 + shift };
}

/** Moves lines down to their highest allowed places. With `together`, two lines keep their distance. */
export function liftTitleLines(
  top1: number,
  top2: number,
  floor1: number,
  floor2: number,
  together = true,
): TwoTops {
  if (!together) return { line1MarginV: Math.max(floor1, top1), line2MarginV: Math.max(floor2, top2) };
  const lift = Math.max(0, floor1 - top1, floor2 - top2);
  return { line1MarginV: top1 + lift, line2MarginV: top2 + lift };
}

const FLOORS_BELOW_MIDDLE: Partial<Record<string, number>> = { 'bottom-info': 1120, 'original-fit': 1190 };

/** The lowest end of a title on the 1080×1920 grid; null for a title at the bottom of the frame. */
export function titleFitFloor(
  layout: string,
  sourceAspectRatio: number | null | undefined,
  positionPreset: string,
): number | null {
  if (positionPreset === 'title-middle-caption-bottom') return FLOORS_BELOW_MIDDLE[layout] ?? 1400;
  if (['bottom-info', 'title-bottom-caption-top'].includes(positionPreset)) return null;
  if (layout === 'bottom-info') return null;
  if (layout === 'square-title') return 404;
  // The video fills the frame, and a long title must end above the speaker's eyes.
  if (layout === 'top-gradient') return 576;
  const aspect = sourceAspectRatio || 16 / 9;
  if (layout === 'original-fit' && aspect < 1.2) return 640;
  // The title ends 16 pixels above the picture.
  return Math.max(300, Math.round((1920 - 1080 / Math.max(1.2, aspect)) / 2) - 16);
}

// ---- Filling the width ------------------------------------------------------------------------------------

/** Sizes each line to fill the width. All lines shrink together when the block would become too tall. */
export function fitTitleStyle(
  style: TitleStyleOptions,
  measures: TitleMeasures,
  {
    floorY,
    line2On = Boolean(measures[1]),
    ...width
  }: TitleWidth & {
    floorY: number | null;
    /** Whether line 2 is drawn, even if it can't be measured. Used only for three lines. */
    line2On?: boolean;
  },
): TitleStyleOptions {
  const [first, second, third] = titleLinesOf(style) as [TitleLine, TitleLine, TitleLine?];
  if (!measures.some(Boolean) || !Number.isFinite(floorY) || second.top < first.top) return style;

  const sizes = [first, second, third].map((line, index) => {
    const measure = measures[index];
    if (!line || !measure) return line?.size ?? 0;
    return fitSize(measure, line.size, usableWidth(width), width.spacing ?? 0);
  });
  const letters = 1 - blankEdgesOf(measures).below;
  const place = (ratio: number) => {
    const [size1, size2, size3] = sizes.map((size) => shrinkSize(size, ratio)) as [number, number, number];
    const below1 = measures[0] ? first.top + rowPitch(size1) : null;
    const top2 = Math.round(below1 ?? second.top);
    const lines = [
      { size: size1, top: first.top },
      { size: size2, top: top2 },
    ];
    if (!third) return { lines, bottom: measures[1] ? top2 + letters * size2 : first.top + letters * size1 };
    const top3 = Math.round(line2On ? top2 + rowPitch(size2) : (below1 ?? third.top));
    return { lines: [...lines, { size: size3, top: top3 }], bottom: top3 + letters * size3 };
  };
  const { lines } = place(shrinkRatio(first.top, place(1).bottom, floorY));
  return withTitleLines(style, lines);
}
