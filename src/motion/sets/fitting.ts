/** Measures the texts of a set and fits them to their space. */

import { graphemesOf } from '#shared/letters.ts';
import { roundTo } from '#shared/numbers.ts';
import { textWidth } from '../kit/font-widths.ts';
import { cutToWidth, lacksSpaces, tearsWord, wrapRows } from '../kit/texts.ts';
import type { SetFont } from './looks.ts';

export interface Lettering {
  text: string;
  px: number;
  font: string;
  /** Letter spacing as a share of the font size. */
  track: number;
}

type WidthAt = (text: string, px: number) => number;

const spacingOf = (text: string, px: number, track: number) =>
  roundTo(px * track, 1) * graphemesOf(text).length;

export const textW = (text: string, px: number, font: string, track = 0) =>
  textWidth(font, text, px) + spacingOf(text, px, track);

export const cutTo = (text: string, px: number, room: number, [font, , track]: SetFont) =>
  cutToWidth(text, room, (part) => textW(part, px, font, track));

/** Multiplies `base` by `step` while the size is too large, but not below the share `least`. */
export function shrunk(base: number, step: number, least: number, tooLarge: (px: number) => boolean): number {
  let px = base;
  while (px > least * base && tooLarge(px)) px *= step;
  return px;
}

function fitBy(text: string, base: number, room: number, widthAt: WidthAt) {
  const px = shrunk(base, 0.94, 0.5, (size) => widthAt(text, size) > room);
  return { px, text: cutToWidth(text, room, (part) => widthAt(part, px)) };
}

/** Fits one line by shrinking it to at least half its size, and then by cutting it. */
export const fitOne = (text: string, base: number, room: number, font: string, track = 0) =>
  fitBy(text, base, room, (part, px) => textW(part, px, font, track));

/** For a row that a painter moves to a narrower place. A row that fits there stays unchanged. */
export function refit<Row extends Lettering>(row: Row, room: number): Row {
  return { ...row, ...fitOne(row.text, row.px, room, row.font, row.track) };
}

/** Divides the words into two rows of the most similar width. Returns null when the wider one doesn't fit. */
function evenTwo(words: readonly string[], room: number, widthOf: (text: string) => number): string[] | null {
  let best: { rows: string[]; wider: number } | undefined;
  for (let split = 1; split < words.length; split += 1) {
    const rows = [words.slice(0, split).join(' '), words.slice(split).join(' ')];
    const wider = Math.max(...rows.map(widthOf));
    if (wider <= room && (!best || wider < best.wider)) best = { rows, wider };
  }
  return best?.rows ?? null;
}

/**
 * Returns one or two rows of the same size. With `one`, a single row is preferred as long as its size doesn't fall
 * below that share.
 */
export function wrapTitle(text: string, base: number, room: number, [font, , track]: SetFont, one = 0) {
  const widthAt = (part: string, px: number) => textW(part, px, font, track);
  const words = text.split(' ').filter(Boolean);
  if (one > 0) {
    if (words.length < 2) {
      const fitted = fitOne(text, base, room, font, track);
      return { px: fitted.px, rows: [fitted.text] };
    }
    const tooWide = (size: number) => widthAt(text, size) > room;
    const px = shrunk(base, 0.97, one, tooWide);
    if (!tooWide(px)) return { px, rows: [text] };
  }
  const wrapAt = (size: number) => wrapRows(text, room, (row) => widthAt(row, size));
  const isTorn = (rows: readonly string[]) => !lacksSpaces(text) && tearsWord(text, rows);
  const px = shrunk(base, 0.92, 0.55, (size) => wrapAt(size).length > 2 || isTorn(wrapAt(size)));
  let rows = wrapAt(px);
  if (rows.length > 2) rows = [rows[0]!, rows.slice(1).join(' ')];
  if (one > 0 && rows.length === 2) rows = evenTwo(words, room, (row) => widthAt(row, px)) ?? rows;
  return { px, rows: rows.map((row) => cutToWidth(row, room, (part) => widthAt(part, px))) };
}
