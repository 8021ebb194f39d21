/**
 * Adds line spacing to captions. ASS has no such setting, so a caption of several lines is written as one event per
 * line, each with its own position. With a gap of 0 they look like a single event.
 */

import { alignmentCell } from '#ass/caption-decoration.ts';
import { roundTo } from '#shared/numbers.ts';
import type { Point } from '#shared/render/caption-types.ts';

export interface LinePosition extends Point {
  alignment: number;
}

/** A coordinate with two decimals. Rounded to whole pixels, the edges of split lines would flicker. */
export function formatPos(value: number): string {
  return String(roundTo(value, 2));
}

/** Splits ASS text at its line breaks. */
export const splitAssLines = (text: string): string[] => text.split('\\N');

/**
 * Splits a caption into lines. The first group of tags belongs to the whole caption and goes into every line. The group
 * after it belongs to the first word and stays on the first line.
 */
export function splitCaptionIntoLines(
  text: string,
  { headGroups = 1 }: { headGroups?: number } = {},
): { prefix: string; lines: string[] } {
  const prefix = new RegExp(`^(?:\\{[^}]*\\}){0,${headGroups}}`).exec(text)![0];
  return { prefix, lines: splitAssLines(text.slice(prefix.length)) };
}

/** The position of each line. Depending on its alignment, the caption keeps its bottom, top or middle in place. */
export function lineAnchors({
  alignment,
  x,
  y,
  count,
  pitch,
  gap = 0,
}: Point & { alignment?: number; count: number; pitch: number; gap?: number }): LinePosition[] {
  const cell = alignmentCell(alignment);
  const lines = Math.max(1, Math.floor(count) || 1);
  const step = pitch + gap;
  const rise = { bottom: lines - 1, middle: (lines - 1) / 2, top: 0 }[cell.row];
  return Array.from({ length: lines }, (_, line) => ({
    alignment: cell.alignment,
    x,
    y: y + (line - rise) * step,
  }));
}

export function positionTag({ alignment, x, y }: LinePosition): string {
  return `{\\an${alignment}\\pos(${formatPos(x)},${formatPos(y)})}`;
}
