/*
 * Turns typed texts and arrow steps into speeds that are multiples of 0.05 within the limits.
 */
import { clamp, roundTo } from '#shared/numbers.ts';
import { MAX_SPEED, MIN_SPEED } from '#shared/project/project-types.ts';

const GRID = 20;
const STEP = 1 / GRID;
const BIG_STEP = 5 * STEP;

/**
 * Limits first, then rounds: 1.37 × 20 = 27.4 becomes 27, which is 1.35.
 */
const onGrid = (speed: number) => roundTo(Math.round(clamp(speed, MIN_SPEED, MAX_SPEED) * GRID) / GRID, 2);

/** Returns null for a text that isn't a number. */
export function readSpeed(text: string): { speed: number; wasOutside: boolean } | null {
  // Takes a comma as the decimal point and allows x, × or 배 after the number. A minus sign doesn't
  // match.
  const number = Number(/^\s*(\d*[.,]?\d+)\s*(?:[x×배]|$)/i.exec(text)?.[1]?.replace(',', '.') ?? Number.NaN);
  if (Number.isNaN(number)) return null;
  return { speed: onGrid(number), wasOutside: number < MIN_SPEED || number > MAX_SPEED };
}

export function nextSpeed(speed: number, direction: -1 | 1, big: boolean): number {
  return onGrid(speed + direction * (big ? BIG_STEP : STEP));
}
