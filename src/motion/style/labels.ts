/** Fits the names beside bars, dots and pictures. They are short in the samples, but users write whole phrases. */

import { clamp } from '#shared/numbers.ts';
import type { MotionKit } from '../kit/motion-kit.ts';
import { cutToWidth, tearsAmount, tearsWord, wrapRows } from '../kit/texts.ts';
import { infoWidth, READABLE } from './text.ts';

/** A label is first shrunk to this share of its size before it is broken into rows. */
const ONE_ROW = 0.9;
/** Distance between two rows of a label, as a share of the font size. */
export const ROW_PITCH = 1.2;

export interface Labels {
  px: number;
  /** The rows of each label. */
  rows: string[][];
  /** Height of the tallest label, including a gap below it. */
  h: number;
}

interface LabelOptions {
  maxRows?: number;
  /** Largest height for the rows of one label. */
  tall?: number;
  track?: number;
  font?: string;
}

/**
 * Chooses one font size for all labels, each with its own space. Labels are broken into rows before they get too small
 * to read. Text that is still too long is cut.
 */
export function fitLabels(
  k: MotionKit,
  texts: readonly string[],
  base: number,
  room: number | readonly number[],
  { maxRows = 2, tall = Infinity, track = 0, font }: LabelOptions = {},
): Labels {
  const least = READABLE * k.U;
  const roomOf = (index: number) => (typeof room === 'number' ? room : room[index]!);
  const widthAt = (px: number) => (row: string) => infoWidth(row, px, track, font);
  const mostRows = (px: number) => clamp(Math.floor(tall / (ROW_PITCH * px)), 1, maxRows);
  const fits = (px: number, most: number) =>
    texts.every((text, index) => {
      const rows = wrapRows(text, roomOf(index), widthAt(px));
      return !tearsWord(text, rows) && !tearsAmount(rows) && rows.length <= most;
    });

  let px = base * k.U;
  while (px > ONE_ROW * base * k.U && !fits(px, 1)) px *= 0.95;
  if (!fits(px, 1)) {
    px = base * k.U;
    while (px > least && !fits(px, mostRows(px))) px = Math.max(least, px * 0.95);
  }
  px = Math.floor(px);
  const rows = texts.map((text, index) => {
    const [all, most] = [wrapRows(text, roomOf(index), widthAt(px)), mostRows(px)];
    if (all.length <= most) return all;
    return [...all.slice(0, most - 1), cutToWidth(`${all[most - 1]}…`, roomOf(index), widthAt(px))];
  });
  const longest = Math.max(1, ...rows.map(({ length }) => length));
  return { px, rows, h: (1.5 + (longest - 1) * ROW_PITCH) * px };
}
