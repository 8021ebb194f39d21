import { clamp, looseNumber } from '#shared/numbers.ts';

export const MIN_TEXT_SIZE = 24;
export const MAX_TEXT_SIZE = 120;
export const DEFAULT_TEXT_SIZE = 48;
export const MAX_TEXT_OUTLINE = 16;
export const MAX_TEXT_SHADOW = 12;
export const MIN_BLUR_STRENGTH = 1;
export const MAX_BLUR_STRENGTH = 3;

/** Limits a value to its range. Returns the fallback when it isn't a number. */
export function clampedOr(value: unknown, min: number, max: number, fallback: number): number {
  const number = looseNumber(value);
  return Number.isFinite(number) ? clamp(number, min, max) : fallback;
}

/** A share of the frame, from 0 to 1. */
export const shareOf = (value: unknown) => clampedOr(value, 0, 1, 0);

export const textSizeOf = (size: unknown) =>
  Math.round(clampedOr(size, MIN_TEXT_SIZE, MAX_TEXT_SIZE, DEFAULT_TEXT_SIZE));

export const blurStrengthOf = (strength: unknown) =>
  clampedOr(strength, MIN_BLUR_STRENGTH, MAX_BLUR_STRENGTH, MIN_BLUR_STRENGTH);
