/** How wide a title's texts are, and between which limits its lines stay. */

import type { TitleLineMeasure, TitleStyleOptions } from '#shared/render/caption-types.ts';

/** The highest and the lowest allowed top edge of a line, on the 1080×1920 grid. */
const TITLE_TOP_EDGE = 60;
const TITLE_BOTTOM_EDGE = 1820;

/** The fonts were measured at the captions' scale of 103 %, but titles are drawn at 100 %. */
const METRIC_SCALE_X = 1.03;

export type TitleMeasures = readonly (TitleLineMeasure | null)[];

// ---- Width ------------------------------------------------------------------------------------------------

const gapsOf = (text: string, spacing: number) => spacing * Math.max(0, Array.from(text).length - 1);

export function lineWidth(line: TitleLineMeasure, size: number, spacing: number): number {
  const ems = line.measure(line.text) / line.upem;
  return ems * (line.emPx / 100 / METRIC_SCALE_X) * size + gapsOf(line.text, spacing);
}

/** The largest size at which a text fits the width. */
export function sizeForWidth(line: TitleLineMeasure, available: number, spacing: number): number {
  const em = lineWidth(line, 1, 0);
  return em > 0 ? (available - gapsOf(line.text, spacing)) / em : Infinity;
}

/** The share of a row's empty edges in which no letter is drawn. Some letters are taller than the measured one. */
const SURELY_EMPTY = 0.6;

/** How much of the first row's top and of the last row's bottom is empty, as shares of their sizes. */
export function blankEdgesOf(measures: TitleMeasures): { above: number; below: number } {
  const drawn = measures.filter((measure) => measure !== null);
  const [top, bottom] = [drawn.at(0)?.ink?.top ?? 0, drawn.at(-1)?.ink?.bottom ?? 1];
  return { above: SURELY_EMPTY * top, below: SURELY_EMPTY * (1 - bottom) };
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
