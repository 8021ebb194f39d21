/**
 * Computes where the renderer draws each word of a caption, since the renderer doesn't report it. Boxes, highlighters
 * and redrawn words use these places. Units are pixels of the document's grid.
 */

import { alignmentCell } from '#ass/caption-decoration.ts';
import { roundTo } from '#shared/numbers.ts';
import type { WordBoxRect, WordGeometry, WordTiming, WordToken } from '#shared/render/caption-types.ts';
import { overlaps } from './cue-text.ts';
import { holdUntilNext } from './lit-windows.ts';
import { tokenizeCueWords } from './word-timings.ts';

/** Padding around the letters, as shares of the font size. */
const BOX_PAD_X = 0.16;
const BOX_PAD_Y = 0.12;
export const BOX_RADIUS = 0.1;
/** An ASS transparency: the box is about 85 % opaque. */
const BOX_ALPHA_HEX = '26';
/** Captions are drawn at a scale of 103 %, and their fonts were measured at it. */
const CAPTION_SCALE = 1.03;

export interface PlacedToken extends WordToken {
  /** The word's left edge. */
  x: number;
  width: number;
}

interface CueWordLayout {
  /** The factor that turns measures at font size 100 into pixels. */
  f: number;
  lineHeight: number;
  lines: { top: number; tokens: PlacedToken[] }[];
}

/** Null when the font can't be measured. */
export function layoutCueWords(cueText: string, geometry: WordGeometry): CueWordLayout | null {
  const { metrics, measureAdvance, fontSize, heavy, letterSpacing = 0, lineGap = 0 } = geometry;
  const { marginL = 0, marginR = 0, marginV = 0, playResX = 1080, playResY = 1920 } = geometry;
  if (!metrics || !measureAdvance || fontSize === undefined) return null;

  const f = fontSize / 100;
  const spacing = (text: string) => letterSpacing * CAPTION_SCALE * Array.from(text).length;
  const widthOf = (text: string, measure: (text: string) => number) =>
    (measure(text) / metrics.upem) * metrics.emPx * f + spacing(text);
  const lineHeight = metrics.pitch * f;
  const pitch = lineHeight + lineGap;
  const { column, row } = alignmentCell(geometry.alignment);

  let from = 0;
  const texts = cueText.split(/(\r?\n)/);
  const lineCount = (texts.length + 1) / 2;
  const top = row === 'top' ? marginV : playResY - marginV - lineCount * pitch + lineGap;
  const lines: CueWordLayout['lines'] = [];
  for (const [at, text] of texts.entries()) {
    const start = from;
    from += text.length;
    if (at % 2 === 1) continue;
    const tokens = tokenizeCueWords(text).map((token) => {
      const placed = { ...token, from: token.from + start, to: token.to + start };
      const isHeavy = heavy?.ranges.some((range) => overlaps(placed, range));
      return {
        ...placed,
        x: 0,
        width: widthOf(token.text, isHeavy ? heavy!.measureAdvance : measureAdvance),
      };
    });
    const lineWidth = tokens.reduce((sum, { width }) => sum + width, 0);
    let x = { left: marginL, centre: (playResX - lineWidth) / 2, right: playResX - marginR - lineWidth }[
      column
    ];
    for (const token of tokens) {
      token.x = x;
      x += token.width;
    }
    lines.push({ top: top + lines.length * pitch, tokens });
  }
  return { f, lineHeight, lines };
}

/** One box for each timed word, with padding around its letters. `end` is the end of the caption event. */
export function buildWordBoxes(
  cueText: string,
  wordTimings: readonly WordTiming[],
  { end, ...geometry }: WordGeometry & { end?: number },
): WordBoxRect[] {
  const layout = layoutCueWords(cueText, geometry);
  if (!layout) return [];
  const { inkTop, inkBottom } = geometry.metrics!;
  const padX = geometry.fontSize! * BOX_PAD_X;
  const padY = geometry.fontSize! * BOX_PAD_Y;
  // Letter spacing adds a space after the last letter, which doesn't belong in the box.
  const behind = (geometry.letterSpacing ?? 0) * CAPTION_SCALE;
  const holds = holdUntilNext(wordTimings, { end });
  const words = layout.lines.flatMap(({ top, tokens }) =>
    tokens.filter(({ word }) => word).map((token) => ({ ...token, top })),
  );
  return words.slice(0, wordTimings.length).map(({ text, x, width, top }, at) => {
    const { start } = wordTimings[at]!;
    return {
      text,
      start,
      end: holds[at]?.end ?? start,
      x0: roundTo(x - padX),
      y0: roundTo(top + inkTop * layout.f - padY),
      x1: roundTo(x + width - behind + padX),
      y1: roundTo(top + inkBottom * layout.f + padY),
    };
  });
}

export type BoxRect = Pick<WordBoxRect, 'x0' | 'y0' | 'x1' | 'y1'>;

/** One box around the words of each line, from top to bottom. */
export function lineBoxesOf(boxes: readonly BoxRect[]): BoxRect[] {
  const lines = new Map<number, BoxRect>();
  for (const { x0, y0, x1, y1 } of boxes) {
    const line = lines.get(y0) ?? { x0, y0, x1, y1 };
    lines.set(y0, {
      y0,
      x0: Math.min(line.x0, x0),
      x1: Math.max(line.x1, x1),
      y1: Math.max(line.y1, y1),
    });
  }
  return [...lines.values()].sort((one, other) => one.y0 - other.y0);
}

/** Drawing commands for `\p1`. Both control points of each curve lie on the rectangle's corner. */
export function roundedRectPath({ x0, y0, x1, y1 }: BoxRect, radius: number): string {
  const r = Math.max(0, Math.min(radius, (x1 - x0) / 2, (y1 - y0) / 2));
  const path = (...commands: (string | number)[]) =>
    commands.map((part) => (typeof part === 'number' ? roundTo(part) : part)).join(' ');
  if (r === 0) return path('m', x0, y0, 'l', x1, y0, 'l', x1, y1, 'l', x0, y1);
  return [
    path('m', x0 + r, y0),
    path('l', x1 - r, y0),
    path('b', x1, y0, x1, y0, x1, y0 + r),
    path('l', x1, y1 - r),
    path('b', x1, y1, x1, y1, x1 - r, y1),
    path('l', x0 + r, y1),
    path('b', x0, y1, x0, y1, x0, y1 - r),
    path('l', x0, y0 + r),
    path('b', x0, y0, x0, y0, x0 + r, y0),
  ].join(' ');
}

/** Gives a style colour the transparency of word boxes. An unreadable colour becomes white. */
export function toBoxStyleColor(assColor: string): string {
  const color = /^&H[\da-f]{2}([\da-f]{6})$/i.exec(assColor)?.[1] ?? 'FFFFFF';
  return `&H${BOX_ALPHA_HEX}${color}`;
}
