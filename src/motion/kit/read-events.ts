/** Reads the positions of event lines. Rotation, scaling, blur and clips are ignored. */

import { shownLines } from '#ass/tag-blocks.ts';
import { bigTextWidth, textWidth } from './font-widths.ts';
import { type Extent, pathExtent } from './paths.ts';

/** The facts about a line that all measurements need. Each measurement applies its own rules to them. */
export interface ReadEvent {
  /** The first override block without its braces. */
  head: string;
  an: number;
  /** Position of the event, or the end of its movement. */
  x: number;
  y: number;
  moves: boolean;
  /** Size of a drawing, or null for text. */
  drawing: { w: number; h: number } | null;
  /** Text without override blocks and line breaks. Empty for a drawing. */
  text: string;
  size: number;
  spacing: number;
  /** Width of the widest outline named in the head. */
  outline: number;
}

/** Returns null for a line without a position and for a drawing without points. */
export function readEvent(line: string): ReadEvent | null {
  const open = line.indexOf('{');
  const close = line.indexOf('}', open);
  if (open < 0 || close < 0) return null;
  const head = line.slice(open + 1, close);
  const move = /\\move\([^,]*,[^,]*,([^,]*),([^,)]*)/.exec(head);
  const place = move ?? /\\pos\(([^,]*),([^)]*)/.exec(head);
  if (!place) return null;
  const body = shownLines(line.slice(close + 1)).join('');
  const isDrawing = head.includes('\\p1');
  const box = isDrawing ? pathExtent(body) : null;
  if (isDrawing && !box) return null;
  return {
    head,
    an: Number(/\\an(\d)/.exec(head)?.[1] ?? 7),
    x: Number(place[1]),
    y: Number(place[2]),
    moves: move !== null,
    drawing: box && { w: box.x1 - box.x0, h: box.y1 - box.y0 },
    text: isDrawing ? '' : body,
    size: Number(/\\fs([\d.]+)/.exec(head)?.[1] ?? 44),
    spacing: Number(/\\fsp(-?[\d.]+)/.exec(head)?.[1] ?? 0),
    outline: Math.max(0, ...Array.from(head.matchAll(/\\bord([\d.]+)/g), ([, width]) => Number(width))),
  };
}

/** Returns the box of a w × h object aligned at the event's position, enlarged on every side. */
export function alignedExtent({ an, x, y }: ReadEvent, w: number, h: number, grow = 0): Extent {
  const left = x - (w * ((an - 1) % 3)) / 2;
  const top = y - (h * (2 - Math.floor((an - 1) / 3))) / 2;
  return { x0: left - grow, y0: top - grow, x1: left + w + grow, y1: top + h + grow };
}

/** Returns the box around all lines for which `extentOf` returns one, or null when there is none. */
export function extentOfEvents(
  lines: readonly string[],
  extentOf: (event: ReadEvent) => Extent | null,
): Extent | null {
  const boxes = lines.flatMap((line) => {
    const event = readEvent(line);
    return (event && extentOf(event)) ?? [];
  });
  if (boxes.length === 0) return null;
  return boxes.reduce((a, b) => ({
    x0: Math.min(a.x0, b.x0),
    y0: Math.min(a.y0, b.y0),
    x1: Math.max(a.x1, b.x1),
    y1: Math.max(a.y1, b.y1),
  }));
}

/** Returns the width of an event's text in the font named in its head. `ownWidth` measures text in the style's font. */
export function eventTextWidth({ head, text, size }: ReadEvent, ownWidth = bigTextWidth): number {
  const font = /\\fn[^\\]+/.exec(head)?.[0];
  return font ? textWidth(font, text, size) : ownWidth(text, size);
}

/** Returns how far the lines extend to the left and to the right. */
export function spanOfEvents(
  lines: readonly string[],
  widthOf: (text: string, px: number) => number,
): [left: number, right: number] | null {
  const box = extentOfEvents(lines, (event) => {
    const { drawing, text, spacing } = event;
    if (!drawing && !text.trim()) return null;
    return alignedExtent(event, drawing?.w ?? eventTextWidth(event, widthOf) + spacing * [...text].length, 0);
  });
  return box && [box.x0, box.x1];
}
