/** Reads titles, values and percentages from the lines of a layer. */

import { isNameNumber, type Quantity, quantityAtEnd, valueIn } from '#shared/amounts.ts';
import { clamp, decimalText, groupedText } from '#shared/numbers.ts';
import type { MotionKit } from '../kit/motion-kit.ts';
import { trailingText } from '../kit/texts.ts';

/** A state's budget has 15 digits, and larger numbers than these are typing errors. */
const MAX_VALUE = 1e17;

interface Item {
  label: string;
  /** Determines the size of a bar or an arc. Never negative. */
  value: number;
  /** The same with its sign, for a line. */
  level: number;
  /** The value as it is shown, with its sign and unit. */
  text: string;
}

export const linesOr = (k: MotionKit, samples: readonly string[]) => (k.lines.length > 0 ? k.lines : samples);

/** Whether a line ends with an amount. A title may end with the name of a time or a list, as in 2026년 1분기 and TOP 5. */
export function hasAmount(line: string): boolean {
  const quantity = quantityAtEnd(line);
  if (!quantity) return false;
  const [digits = ''] = /\d[\d,]*(?:\.\d+)?/.exec(line.slice(quantity.start)) ?? [];
  const at = line.indexOf(digits, quantity.start);
  return !isNameNumber(line.slice(0, at), digits, line.slice(at + digits.length));
}

interface Series {
  title: string;
  items: Item[];
}

/** Reads a template that has a field for its title: that is the first line, whatever it says. */
export function seriesOf(k: MotionKit, samples: readonly string[], limit = 6): Series {
  const [title = '', ...rows] = linesOr(k, samples);
  return { title, items: itemsOf(k, rows.slice(0, limit)) };
}

/** Without such a field, the first line is a title when it ends with no amount but a later line does. */
export function untitledSeriesOf(k: MotionKit, samples: readonly string[], limit: number): Series {
  const lines = linesOr(k, samples);
  const hasTitle = lines[0] === '' || lines.findIndex(hasAmount) > 0;
  const rows = hasTitle ? lines.slice(1) : lines;
  return { title: hasTitle ? lines[0]! : '', items: itemsOf(k, rows.slice(0, limit)) };
}

/** Names an item without a name by its number, unless it is the only one. */
export const numberName = (index: number, count: number) => (count > 1 ? String(index + 1) : '');

function itemsOf(k: MotionKit, rows: readonly string[]): Item[] {
  const read = (rows.length > 0 ? rows : ['']).map((row) => ({ row, quantity: quantityAtEnd(row) }));
  const { unit = '' } = read.find(({ quantity }) => quantity)?.quantity ?? {};
  return read.map(({ row, quantity }, index) => {
    const level = clamp(quantity ? valueIn(quantity, unit) : 0, -MAX_VALUE, MAX_VALUE);
    const label = k.labelOf(row) || numberName(index, read.length);
    return { label, level, value: Math.max(0, level), text: trailingText(row) || '0' };
  });
}

export const labelsOf = (items: readonly { label: string }[]) => items.map(({ label }) => label);
export const textsOf = (items: readonly { text: string }[]) => items.map(({ text }) => text);
export const valuesOf = (items: readonly { value: number }[]) => items.map(({ value }) => value);

export const sumOf = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0);
export const indexOfLargest = (values: readonly number[]) => values.indexOf(Math.max(...values));

/** Returns the value of a full bar, and the index of the first item with it, or -1 when there is none. */
export function peakOf(items: readonly { value: number }[]): { top: number; hot: number } {
  const values = valuesOf(items);
  const top = Math.max(...values) || 1;
  return { top, hot: values.indexOf(top) };
}

/** Says a share in people. It counts a hundred where ten would be all or nobody, or far from the number beside it. */
export function tenth(percent: number): string {
  const tenths = Math.round(percent / 10);
  const isTold = Math.abs(percent - 10 * tenths) <= 3 && (tenths % 10 > 0 || percent % 100 === 0);
  return isTold ? `10명 중 ${tenths}명 꼴` : `100명 중 ${clamp(Math.round(percent), 1, 99)}명 꼴`;
}

const GROUPED = /^-?\d{1,3}(,\d{3})+(?!\d)/;
const GROUPED_WITH_UNIT = /^-?\d{1,3}(,\d{3})+(?![\d,.]|$)/;

/** Returns null unless the whole piece is a number, with or without a unit. */
function quantityOf(piece: string): Pick<Quantity, 'value' | 'unit'> | null {
  const isPlain = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i.test(piece);
  const quantity = isPlain ? { value: Number(piece), unit: '', start: 0 } : quantityAtEnd(piece);
  if (quantity?.start !== 0) return null;
  return { value: clamp(quantity.value, -MAX_VALUE, MAX_VALUE), unit: quantity.unit };
}

/**
 * Splits a line with several numbers at commas and spaces. When it has spaces, a comma may be part of a number such as
 * 1,200. With a unit, as in 3,000원, it always is.
 */
function piecesOf(line: string): string[] {
  const pieces = line.split(/\s+/);
  const units = pieces.flatMap((piece) => quantityOf(piece.replaceAll(',', ''))?.unit ?? []);
  const isSpaced = units.filter((unit) => unit === units.at(-1)).length > 1;
  const one = isSpaced ? GROUPED : GROUPED_WITH_UNIT;
  return pieces
    .flatMap((piece) => (one.test(piece) ? piece.replaceAll(',', '') : piece.split(',')))
    .filter(Boolean);
}

/** Returns all numbers in a line, each with its unit. */
export const quantitiesOf = (line: string) => piecesOf(line).flatMap((piece) => quantityOf(piece) ?? []);

/** Splits a line into its name and its values. These have the same unit, so 1회 in "1회 20 30" belongs to the name. */
export function namedValues(line: string): { name: string; values: number[]; unit: string } {
  const pieces = piecesOf(line).map((text) => ({ text, ...quantityOf(text) }));
  const unit = pieces.findLast((piece) => piece.unit !== undefined)?.unit ?? '';
  return {
    name: pieces.flatMap((piece) => (piece.unit === unit ? [] : piece.text)).join(' '),
    values: pieces.flatMap((piece) => (piece.unit === unit ? piece.value! : [])),
    unit,
  };
}

const LARGE_UNITS = [
  [1e12, '조'],
  [1e8, '억'],
] as const;

/** Writes a number without an exponent and without rounding errors from decimal sums. */
export function plainNumber(value: number): string {
  const [size, unit] = LARGE_UNITS.find(([least]) => Math.abs(value) >= least) ?? [1, ''];
  return decimalText(Number(Number((value / size).toPrecision(15)).toFixed(unit ? 2 : 10))) + unit;
}

/** Writes a value with its unit, and with commas between thousands. */
export const valueText = (value: number, unit: string): string =>
  (Math.abs(value) < 1e8 ? groupedText(value) : plainNumber(value)) + unit;

/** Returns the highest score of the scale on which this one was probably given: 5 stars, 10 or 100 points. */
export const topScore = (score: number) => [5, 10, 100].find((top) => score <= top) ?? score;

export const percentText = (value: number) => `${plainNumber(value)}%`;
