/** Reads titles, values and percentages from the lines of a layer. */

import { clamp, decimalText } from '#shared/numbers.ts';
import type { MotionKit } from '../kit/motion-kit.ts';
import { labelOf, trailingNumber, trailingText } from '../kit/texts.ts';

const MAX_VALUE = 1e14;

interface Item {
  label: string;
  /** Determines the size of a bar or an arc. Never negative. */
  value: number;
  /** The value as it is shown, with its sign and unit. */
  text: string;
}

export const linesOr = (k: MotionKit, samples: readonly string[]) => (k.lines.length > 0 ? k.lines : samples);

/** The first line is a title when it contains no data but a later line does. */
export function splitTitle(lines: readonly string[], holdsData: (line: string) => boolean) {
  const hasTitle = lines.findIndex(holdsData) > 0;
  return { title: hasTitle ? lines[0]! : '', rows: hasTitle ? lines.slice(1) : lines };
}

export function seriesOf(
  k: MotionKit,
  samples: readonly string[],
  limit = 6,
): { title: string; items: Item[] } {
  const { title, rows } = splitTitle(linesOr(k, samples), (line) => k.trailingNumber(line) !== null);
  const items = rows.slice(0, limit).map((row, index) => ({
    label: k.labelOf(row) || String(index + 1),
    value: clamp(k.trailingNumber(row) ?? 0, 0, MAX_VALUE),
    text: trailingText(row) || '0',
  }));
  return { title, items };
}

export const labelsOf = (items: readonly { label: string }[]) => items.map(({ label }) => label);
export const textsOf = (items: readonly { text: string }[]) => items.map(({ text }) => text);
export const valuesOf = (items: readonly { value: number }[]) => items.map(({ value }) => value);

export const sumOf = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0);
export const indexOfLargest = (values: readonly number[]) => values.indexOf(Math.max(...values));

/** Returns the value of a full bar, and the index of the first item with it, or -1 when there is none. */
export function peakOf(items: readonly { value: number }[]): { top: number; hot: number } {
  const values = valuesOf(items);
  const top = Math.max(1, ...values);
  return { top, hot: values.indexOf(top) };
}

export const tenth = (percent: number) => `10명 중 ${Math.round(percent / 10)}명 꼴`;

const GROUPED = /^-?\d{1,3}(,\d{3})+(?!\d)/;

/**
 * Splits a line with several numbers at commas and spaces. When it has spaces, a comma may be part of a number such as
 * 1,200.
 */
export function piecesOf(line: string): string[] {
  const pieces = line.split(/\s+/);
  const isSpaced = pieces.filter((piece) => numberOf(piece.replaceAll(',', '')) !== null).length > 1;
  return pieces
    .flatMap((piece) => (isSpaced && GROUPED.test(piece) ? piece.replaceAll(',', '') : piece.split(',')))
    .filter(Boolean);
}

/** Returns null unless the whole piece is a number. A piece with a unit, such as 1회, is a label. */
export function numberOf(piece = ''): number | null {
  const isPlain = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i.test(piece);
  const isScaled = /^-?[\d.]+[천백만억]/.test(piece) && !labelOf(piece);
  const value = isPlain ? Number(piece) : ((isScaled ? trailingNumber(piece) : null) ?? Number.NaN);
  return Number.isFinite(value) ? clamp(value, -MAX_VALUE, MAX_VALUE) : null;
}

/** Writes a number without an exponent and without rounding errors from decimal sums. */
export function plainNumber(value: number): string {
  if (Math.abs(value) >= 1e21) return BigInt(value).toString();
  return decimalText(Number(Number(value.toPrecision(15)).toFixed(10)));
}

export const percentText = (value: number) => `${plainNumber(Math.round(value))}%`;
