/** How the lines of a layer become titles, values and percentages. */

import { clamp, decimalText } from '#shared/numbers.ts';
import type { MotionKit } from '../kit/motion-kit.ts';
import { labelOf, trailingNumber, trailingText } from '../kit/texts.ts';

const MAX_VALUE = 1e14;

interface Item {
  label: string;
  /** What sizes a bar or an arc; never negative. */
  value: number;
  /** The value as it is shown, with its sign and unit. */
  text: string;
}

export const linesOr = (k: MotionKit, samples: readonly string[]) => (k.lines.length > 0 ? k.lines : samples);

/** The first line is a title when it holds no data and a later one does. */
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

/** The value of a full bar, and the first item that has it: −1 when none does. */
export function peakOf(items: readonly { value: number }[]): { top: number; hot: number } {
  const values = valuesOf(items);
  const top = Math.max(1, ...values);
  return { top, hot: values.indexOf(top) };
}

export const tenth = (percent: number) => `10명 중 ${Math.round(percent / 10)}명 꼴`;

const GROUPED = /^-?\d{1,3}(,\d{3})+(?!\d)/;

/**
 * The pieces of a line with several numbers. A comma separates them as a blank does, but where blanks do so already, it
 * may stand in a number like 1,200.
 */
export function piecesOf(line: string): string[] {
  const pieces = line.split(/\s+/);
  const isSpaced = pieces.filter((piece) => numberOf(piece.replaceAll(',', '')) !== null).length > 1;
  return pieces
    .flatMap((piece) => (isSpaced && GROUPED.test(piece) ? piece.replaceAll(',', '') : piece.split(',')))
    .filter(Boolean);
}

/** Null unless the whole piece is a number. A unit alone, as in 1회, makes a label of it. */
export function numberOf(piece = ''): number | null {
  const isPlain = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i.test(piece);
  const isScaled = /^-?[\d.]+[천백만억]/.test(piece) && !labelOf(piece);
  const value = isPlain ? Number(piece) : ((isScaled ? trailingNumber(piece) : null) ?? Number.NaN);
  return Number.isFinite(value) ? clamp(value, -MAX_VALUE, MAX_VALUE) : null;
}

/** Without an exponent, and without the noise that sums of decimals have. */
export function plainNumber(value: number): string {
  if (Math.abs(value) >= 1e21) return BigInt(value).toString();
  return decimalText(Number(Number(value.toPrecision(15)).toFixed(10)));
}

export const percentText = (value: number) => `${plainNumber(Math.round(value))}%`;
