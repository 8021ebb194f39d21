/**
 * Line spacing for captions. ASS has none, so a caption of several lines is written as one event per line, each
 * at a place of its own. With a gap of 0 they land where the single event's lines stood.
 */

import { alignmentCell } from '#ass/caption-decoration.ts';
import { roundTo } from '#shared/numbers.ts';
import type { Point } from '#shared/render/caption-types.ts';

export interface LinePosition extends Point {
  alignment: number;
}

/** Two decimals: on whole pixels the edges of split lines shimmer. */
export function formatPos(value: number): string {
  return String(roundTo(value, 2));
}

/** Cuts ASS text at its hard line breaks. Text that holds a typed `\N` has it as `\\N`, which is no break. */
export function splitAssLines(text: string): string[] {
  const lines = [''];
  for (const part of text.split(/(\\\\|\\N)/)) {
    if (part === '\\N') lines.push('');
    else lines[lines.length - 1] += part;
  }
  return lines;
}

/**
 * The head block belongs to the caption and goes to every line; a block right after it belongs to the first
 * word and stays on the first line.
 */
export function splitCaptionIntoLines(
  text: string,
  { headGroups = 1 }: { headGroups?: number } = {},
): { prefix: string; lines: string[] } {
  const prefix = new RegExp(`^(?:\\{[^}]*\\}){0,${headGroups}}`).exec(text)![0];
  return { prefix, lines: splitAssLines(text.slice(prefix.length)) };
}

/** One place per line. What a viewer sees standing still is the bottom, the top or the middle of the block. */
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
