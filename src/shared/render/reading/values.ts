/** Cleaners that several fields of a payload have in common. */
import { overlayLine } from '../../letters.ts';
import { clamp, finiteNumber, looseNumber } from '../../numbers.ts';
import type { Clean } from '../../project/checks/fields.ts';
import { CAPTION_PALETTE_COLORS, type Color, isMemberOf } from '../../project/project-types.ts';

const asItIs = (value: number) => value;

/** Accepts a number, also one that was stored as text, and limits it to the range. */
export function limited(min: number, max: number, round = asItIs): Clean<number> {
  return (value) => {
    const number = looseNumber(value);
    return Number.isFinite(number) ? clamp(round(number), min, max) + 0 : null;
  };
}

/** Accepts any amount, also one that was stored as text. */
export const looseAmount = limited(Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY);

/** A second of the source. */
export const moment: Clean<number> = (value) => {
  const second = finiteNumber(value);
  return second !== null && second >= 0 ? second : null;
};

/** Like `limited`, but doesn't accept texts. */
export function clamped(min: number, max: number, round = asItIs): Clean<number> {
  return (value) => (Number.isFinite(value) ? clamp(round(value as number), min, max) : null);
}

/** Accepts a palette name or a hex colour, which may have spaces around it or lack its `#`. */
export const color: Clean<Color> = (value) => {
  const name = typeof value === 'string' ? value.trim() : '';
  if (isMemberOf(CAPTION_PALETTE_COLORS, name)) return name;
  const digits = name.replace(/^#/, '');
  return /^(?:[\da-f]{3}|[\da-f]{6})$/i.test(digits) ? `#${digits}` : null;
};

/** Like `color`, but a text that names no colour becomes green. */
export const colorOrGreen: Clean<Color> = (value) =>
  color(value) ?? (typeof value === 'string' && value ? 'green' : null);

/** A single line of text for titles, cards and overlays. Null when nothing of it would be drawn. */
export const overlayText: Clean<string> = (value) => (value ? overlayLine(String(value)) : null) || null;
