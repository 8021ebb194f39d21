/** Draws numbers that count up without shifting sideways. */

import { isNameNumber } from '#shared/amounts.ts';
import { graphemesOf } from '#shared/letters.ts';
import { decimalText, fixedText } from '#shared/numbers.ts';
import { during, type MotionKit, NO_FADE } from '../kit/motion-kit.ts';
import { whole } from '../kit/paths.ts';
import { appear, scale } from './keyframes.ts';
import { DATA, FONTS } from './looks.ts';
import { emit, type Fragment, infoEm, infoWidth } from './text.ts';

/** Width of the space in which each digit is centred while counting: that of the widest digit. */
const DIGIT = infoEm('0');

export interface SplitNumber {
  /** Text before and after the number. */
  head: string;
  value: number;
  tail: string;
  decimals: number;
  /** True when the number is written with commas between thousands. */
  grouped: boolean;
}

/**
 * Splits a line at its first number. Returns null when there is none, or when counting couldn't reproduce it: a very
 * large number, or one with leading zeros as in 010-1234-5678 and 09:30.
 */
export function splitNumber(raw = ''): SplitNumber | null {
  const found = /^(.*?)(-?\d[\d,]*(?:\.(\d+))?)(.*)$/.exec(raw);
  if (!found || /^-?0\d/.test(found[2]!)) return null;
  const [, head = '', number = '', fraction = '', tail = ''] = found;
  const value = Number(number.replaceAll(',', ''));
  if (!(Math.abs(value) < 1e15)) return null;
  return {
    head,
    value,
    tail,
    decimals: fraction.length,
    grouped: number.includes(',') || Math.abs(value) >= 10000,
  };
}

/** Whether the number is an amount. One that names something, such as a year, doesn't count up and has no commas. */
const isAmount = ({ head, value, tail, decimals, grouped }: SplitNumber): boolean =>
  !isNameNumber(head, grouped || decimals > 0 ? '' : String(value), tail);

/** Writes a value in the format of a split number, with the same number of decimals. */
export function writeNumber(
  { decimals, grouped }: Pick<SplitNumber, 'decimals' | 'grouped'>,
  value: number,
): string {
  const size = Number(Math.abs(value).toFixed(Math.min(decimals, 20)));
  const [digits = '', fraction = ''] = decimalText(size).split('.');
  const sign = value < 0 && size > 0 ? '-' : '';
  const units = grouped ? digits.replace(/\B(?=(?:\d{3})+$)/g, ',') : digits;
  return sign + units + (decimals > 0 ? `.${fraction.padEnd(decimals, '0')}` : '');
}

export const easeOut = (t: number) => 1 - (1 - t) ** 3;

/** Writes a number in Pretendard Black, followed by a smaller unit. While it counts, all digits are equally wide. */
export function tabular(
  text: string,
  px: number,
  { unit = '', unitScale = DATA.unit, landed = false } = {},
): { parts: Fragment[]; width: number } {
  const signs = graphemesOf(text);
  const cellOf = (sign: string) => (/\d/.test(sign) && !landed ? DIGIT : infoEm(sign));
  const slackOf = (sign: string) => (cellOf(sign) - infoEm(sign)) / 2;
  // Letter spacing is added after a character, so each one gets half of its own extra space and half of its
  // neighbour's.
  const parts = signs.map((sign, index) => {
    const next = signs[index + 1];
    return { text: sign, tags: `\\fsp${fixedText(next ? (slackOf(sign) + slackOf(next)) * px : 0, 1)}` };
  });
  const width = signs.reduce((sum, sign) => sum + cellOf(sign) * px, 0);
  if (!unit) return { parts, width };
  return {
    parts: [...parts, { text: unit, tags: whole`\\fsp0\\fs${px * unitScale}` }],
    width: width + infoEm(unit) * px * unitScale + (/^\s/.test(unit) ? 0 : px * 0.04),
  };
}

/** Returns a value between the texts before and after it, as `countUp` writes it. */
export function numberParts(
  number: SplitNumber,
  value: number,
  px: number,
  unitScale = DATA.unit,
  landed = false,
) {
  const { head, tail } = number;
  // In an amount such as 1만 9,900원, more digits follow the first number, so the rest isn't drawn as a small unit.
  const tailScale = /\d/.test(tail) ? 1 : unitScale;
  const digits = tabular(writeNumber(number, value), px, { unit: tail, unitScale: tailScale, landed });
  if (!head) return digits;
  const size = Math.round(px * ([...head.trim()].length > 1 ? unitScale : 0.86));
  const [first, ...rest] = digits.parts as [Fragment, ...Fragment[]];
  // Escaping would remove the space at the end of the text before the number, so it is added as a separate fragment.
  const gap = /\s$/.test(head) ? [{ text: ' ' }] : [];
  return {
    parts: [
      { text: head, tags: `\\fs${size}` },
      ...gap,
      { text: first.text, tags: whole`${first.tags!}\\fs${px}` },
      ...rest,
    ],
    width: digits.width + infoEm(head) * size,
  };
}

export interface CountOptions {
  an?: number;
  color?: string;
  delay?: number;
  dur?: number;
  steps?: number;
  from?: number;
  /** Adds a small jump when the count ends. */
  pop?: boolean;
  unitScale?: number;
  /** Tags for every step. */
  extra?: string;
  /**
   * Returns the movement of a step that starts this many ms into the motion. Usually `glideAt` with the card's glide.
   */
  move?: (offset: number) => string;
  fade?: number;
  /** Alpha values to fade in to, if `extra` sets any. */
  alphas?: Parameters<typeof appear>[3];
  /** Adds commas from 1000 up. */
  group?: boolean;
  /**
   * Returns the y of the step at a given time, so that the number can move with a growing bar. The first step has time
   * 0, and the last one infinity.
   */
  yAt?: (ms: number) => number;
}

/** Writes one event for each step. A line without an amount only fades in. */
export function countUp(
  k: MotionKit,
  x: number,
  y: number,
  raw: string,
  px: number,
  options: CountOptions = {},
): { width: number; end: number; value?: number } {
  const {
    an,
    color,
    steps = 18,
    pop = true,
    unitScale,
    extra = '',
    move,
    fade = 140,
    alphas,
    group,
    yAt,
  } = options;
  let { delay = 0, dur = 900 } = options;
  // In a short motion the count ends earlier, so that a still taken late shows the final number.
  if (delay + dur > 0.62 * k.ms) {
    delay = Math.min(delay, Math.round(0.22 * k.ms));
    dur = Math.max(200, Math.round(0.62 * k.ms) - delay);
  }
  const base = `${FONTS.heavy}\\bord0\\shad0${extra}`;
  const number = splitNumber(raw);
  if (!number) {
    emit(k, x, y, raw, px, { an, color, tags: base + appear(k, delay, fade, alphas) + (move?.(0) ?? '') });
    return { width: infoWidth(raw, px), end: delay + fade };
  }
  const counts = isAmount(number);
  const from = counts ? (options.from ?? 0) : number.value;
  if (group && counts && Math.abs(number.value) >= 1000) number.grouped = true;

  function step(value: number, tags: string, when: number, at: number, length?: number): number {
    const { parts, width } = numberParts(number!, value, px, unitScale, !counts || length === undefined);
    emit(k, x, yAt?.(when) ?? y, parts, px, {
      an,
      color,
      tags: tags + (move?.(at) ?? ''),
      ...during(k, at, length),
    });
    return width;
  }
  const startOf = (index: number) => delay + (dur * (index - 1)) / steps;
  step(from, NO_FADE + base + appear(k, Math.max(0, delay - 260), fade, alphas), 0, 0, delay);
  for (let index = 1; index < steps; index += 1) {
    const value = from + (number.value - from) * easeOut(index / steps);
    step(value, NO_FADE + base, startOf(index + 0.5), startOf(index), dur / steps);
  }
  const jump = pop ? `\\t(0,130,0.6,${scale(112)})\\t(130,320,1.4,${scale(100)})` : '';
  const width = step(number.value, base + jump, Infinity, startOf(steps));
  k.entered(delay + dur + (pop ? 320 : 0));
  return { width, end: delay + dur, value: number.value };
}
