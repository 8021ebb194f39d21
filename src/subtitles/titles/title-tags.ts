/**
 * The row of hashtags under a title. It repeats the title's emphasised words in its own colour. It lies below the
 * title's outlines, and title and hashtags together must end above the limit.
 */

import { type AssStyle, styleLine } from '#ass/ass-lines.ts';
import { dialogueLine } from '#ass/ass-text.ts';
import { asRecord, listOf } from '#shared/record.ts';
import type { TitleLinesOn, TitleStyleOptions } from '#shared/render/caption-types.ts';
import { drawnRows, type TitleLine, titleLinesOf, withTitleLines } from './title-block.ts';

const TITLE_TAG_MAX = 4;
/** The longest hashtag, in characters. */
const TITLE_TAG_CHARS = 12;
/** The font size of hashtags relative to the smallest title line. */
const TITLE_TAG_RATIO = 0.8;
/** The gap between title and hashtags, on the 1080×1920 grid. */
export const TITLE_TAG_GAP = 16;
const TITLE_TAG_MIN_SIZE = 8;

export function titleTagWords(keywords: unknown): string[] {
  const words = new Set<string>();
  for (const keyword of listOf(keywords)) {
    const { text, enabled, applyTo } = asRecord(keyword) ?? {};
    // Keywords that apply to the title alone only colour its words, and don't become hashtags.
    if (typeof text !== 'string' || enabled === false || applyTo === 'title') continue;
    const word = Array.from(text.replace(/[\s#{}\\]/g, ''))
      .slice(0, TITLE_TAG_CHARS)
      .join('');
    if (word) words.add(word);
  }
  return [...words].slice(0, TITLE_TAG_MAX);
}

// ---- The title block --------------------------------------------------------------------------------------

const isOn = ({ line1, line2, line3 }: TitleLinesOn, index: number) => [line1, line2, line3][index] === true;
const linesOn = (style: TitleStyleOptions, on: TitleLinesOn) =>
  titleLinesOf(style).filter((_, index) => isOn(on, index));
const smallestSize = (lines: readonly TitleLine[]) =>
  lines.length > 0 ? Math.min(...lines.map(({ size }) => size)) : 0;

export function titleRowBoxes(style: TitleStyleOptions, on: TitleLinesOn): { top: number; bottom: number }[] {
  return linesOn(style, on).flatMap((line) =>
    drawnRows(line).map(({ marginV }) => ({ top: marginV, bottom: marginV + line.size })),
  );
}

function titleBlockTop(style: TitleStyleOptions, on: TitleLinesOn): number {
  const boxes = titleRowBoxes(style, on);
  return boxes.length > 0 ? Math.min(...boxes.map(({ top }) => top)) : 0;
}

export function titleBlockBottom(style: TitleStyleOptions, on: TitleLinesOn): number {
  const bottom = Math.max(0, ...titleRowBoxes(style, on).map((box) => box.bottom));
  return bottom > 0 ? bottom + Math.max(0, style.wordGrowBottom ?? 0) : 0;
}

// ---- The row's place --------------------------------------------------------------------------------------

/** The gap above the hashtags. `extra` is how many pixels the title's look reaches below its letters. */
const gapOf = (scale: number, extra: number) =>
  Math.round(TITLE_TAG_GAP * scale) + Math.max(0, Math.round(extra));

/** The font size of the hashtags before they are fitted to the width. */
export function titleTagsSize(style: TitleStyleOptions, on: TitleLinesOn): number {
  return Math.round(smallestSize(linesOn(style, on)) * TITLE_TAG_RATIO);
}

export function titleTagsTop(style: TitleStyleOptions, on: TitleLinesOn, scale = 1, extra = 0): number {
  return titleBlockBottom(style, on) + gapOf(scale, extra);
}

export function titleTagsBox(
  style: TitleStyleOptions,
  on: TitleLinesOn,
  scale = 1,
  extra = 0,
): { top: number; bottom: number } {
  const top = titleTagsTop(style, on, scale, extra);
  return { top, bottom: top + titleTagsSize(style, on) };
}

/** The height that the hashtags need below the title. */
export function titleTagsReserve(style: TitleStyleOptions, on: TitleLinesOn, scale = 1, extra = 0): number {
  const size = titleTagsSize(style, on);
  return size > 0 ? size + gapOf(scale, extra) : 0;
}

/** Moves a title from one top edge to another, and scales the distances and sizes of its lines. */
function reshapeTitleBlock(
  style: TitleStyleOptions,
  on: TitleLinesOn,
  from: number,
  to: number,
  ratio: number,
): TitleStyleOptions {
  const moved = (top: number) => to + Math.round((top - from) * ratio);
  const lines = titleLinesOf(style).map((line, index): TitleLine => {
    if (!isOn(on, index)) return line;
    return {
      size: Math.max(TITLE_TAG_MIN_SIZE, Math.round(line.size * ratio)),
      top: moved(line.top),
      ...(line.rows && { rows: line.rows.map((row) => ({ ...row, marginV: moved(row.marginV) })) }),
    };
  });
  const grow = style.wordGrowBottom ?? 0;
  return {
    ...withTitleLines(style, lines),
    ...(grow > 0 && { wordGrowBottom: Math.round(grow * ratio) }),
  };
}

/** Moves a title up and then shrinks it, until it ends above the limit together with its hashtags. */
export function titleTagsFit(
  style: TitleStyleOptions,
  on: TitleLinesOn,
  {
    floorY,
    minTop = 0,
    scale = 1,
    extra = 0,
  }: {
    floorY: number | null;
    minTop?: number;
    scale?: number;
    extra?: number;
  },
): TitleStyleOptions {
  if (floorY === null || !Number.isFinite(floorY) || !(on.line1 || on.line2)) return style;
  const overflow = (shape: TitleStyleOptions) =>
    titleBlockBottom(shape, on) + titleTagsReserve(shape, on, scale, extra) - floorY;
  if (overflow(style) <= 0) return style;

  const blockTop = titleBlockTop(style, on);
  const lift = Math.min(overflow(style), Math.max(0, blockTop - minTop));
  const lifted = lift > 0 ? reshapeTitleBlock(style, on, blockTop, blockTop - lift, 1) : style;
  if (overflow(lifted) <= 0) return lifted;

  const top = blockTop - lift;
  const span = titleBlockBottom(lifted, on) - top + smallestSize(linesOn(lifted, on)) * TITLE_TAG_RATIO;
  let ratio = Math.max(0, (floorY - gapOf(scale, extra) - top) / span);
  let shrunk = reshapeTitleBlock(lifted, on, top, top, ratio);
  // Rounding can leave the block a few pixels too tall, so it shrinks in small steps until it fits.
  for (let step = 0; step < 32 && ratio > 0 && overflow(shrunk) > 0; step += 1) {
    ratio = Math.max(0, ratio - 1 / span);
    shrunk = reshapeTitleBlock(lifted, on, top, top, ratio);
  }
  return shrunk;
}

// ---- The row's text ---------------------------------------------------------------------------------------

/** The width of a text at a font size, in pixels. */
type WidthOf = (text: string, size: number) => number;

const isWide = (character: string) =>
  /[\u1100-\u11ff\u3040-\u30ff\u3130-\u318f\u4e00-\u9fff\uac00-\ud7af]/.test(character);

/** Estimates the width in fonts that can't be measured. */
const estimateTagWidth: WidthOf = (text, size) => {
  const em = (character: string) => (isWide(character) ? 0.95 : /[ ·,.]/.test(character) ? 0.3 : 0.55);
  return Math.round(Array.from(text).reduce((sum, character) => sum + em(character), 0) * size);
};

/** The width between the title's anchor `x` and the margins. */
export function titleTagsMaxWidth({
  alignment,
  x,
  playResX,
  margin = 0,
}: {
  alignment?: number;
  x: number;
  playResX: number;
  margin?: number;
}): number {
  const right = playResX - x;
  const room = [right - margin, 2 * (Math.min(x, right) - margin), x - margin];
  return Math.max(1, Math.round(room[((alignment || 8) - 1) % 3]!));
}

/** The hashtags that fit in one row. The first is always included. */
export function titleTagsLine(
  words: readonly string[],
  fontSize: number,
  maxWidth: number,
  widthOf: WidthOf = estimateTagWidth,
): string {
  const tags = words.map((word) => `#${word}`);
  let count = Math.min(1, tags.length);
  while (count < tags.length && widthOf(tags.slice(0, count + 1).join(' '), fontSize) <= maxWidth) count += 1;
  return tags.slice(0, count).join(' ');
}

function fitTagSize(first: string, size: number, maxWidth: number, widthOf: WidthOf): number {
  const width = widthOf(first, size);
  if (width <= maxWidth) return size;
  let fitted = Math.max(TITLE_TAG_MIN_SIZE, Math.min(size - 1, Math.floor((size * maxWidth) / width)));
  while (fitted > TITLE_TAG_MIN_SIZE && widthOf(first, fitted) > maxWidth) fitted -= 1;
  return fitted;
}

interface TitleTagsOptions
  extends Pick<AssStyle, 'font' | 'bold' | 'outlineColour' | 'backColour' | 'outline' | 'shadow'> {
  /** The ASS style colour of the hashtags; null when there are none. */
  color: string | null;
  words: readonly string[];
  style: TitleStyleOptions;
  lines: TitleLinesOn;
  scale?: number;
  extra?: number;
  margin: number;
  maxWidth: number;
  /** Null for a font that can't be measured. */
  measure?: WidthOf | null;
  /** The start in seconds. */
  start: number;
  end: number;
  /** Returns the tags that place a row at the given upper edge. */
  position: (top: number) => string;
  escape: (text: string) => string;
}

/** The ASS style and event of the hashtags. Null without a colour, without hashtags, or without a title above them. */
export function titleTagsAss(options: TitleTagsOptions): { style: string; event: string } | null {
  const { color, words, style, lines, scale = 1, extra = 0, maxWidth, margin, outline = 0 } = options;
  const [first] = words;
  if (!color || !first || !(lines.line1 || lines.line2)) return null;
  const measure = options.measure ?? estimateTagWidth;
  const widthOf: WidthOf = (text, size) => measure(text, size) + 2 * outline;
  const size = fitTagSize(`#${first}`, titleTagsSize(style, lines), maxWidth, widthOf);
  const top = titleTagsTop(style, lines, scale, extra);
  const { font, bold, outlineColour, backColour, shadow, start, end } = options;
  return {
    style: styleLine({
      name: 'TitleTags',
      font,
      size,
      primary: color,
      outlineColour,
      backColour,
      bold,
      outline,
      shadow,
      alignment: style.alignment || 8,
      marginL: margin,
      marginR: margin,
      marginV: top,
    }),
    event: dialogueLine({
      layer: 1,
      start,
      end,
      style: 'TitleTags',
      text: options.position(top) + options.escape(titleTagsLine(words, size, maxWidth, widthOf)),
    }),
  };
}
