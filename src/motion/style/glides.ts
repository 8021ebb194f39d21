/**
 * Moves whole groups. libass can only move at constant speed. So a glide turns by a tiny angle around a very distant
 * origin, which is almost a straight movement and supports the easing of `\t`. Any other `\frz` on such an event would
 * move it out of the frame.
 */

import { decimalText, roundTo } from '#shared/numbers.ts';
import { clipRect, type MotionKit, type Move } from '../kit/motion-kit.ts';
import { type Pair, whole } from '../kit/paths.ts';
import { hasExit } from './keyframes.ts';

export const ORG_FAR = 40000;

/** Returns the origin for a movement along dx, dy, and the angle for a share of that distance. */
function farAxis([x, y]: Pair, dx: number, dy: number) {
  const dist = Math.hypot(dx, dy) || 1;
  const degrees = ((dist / ORG_FAR) * 180) / Math.PI;
  return {
    origin: whole`\\org(${x + (dy * ORG_FAR) / dist},${y - (dx * ORG_FAR) / dist})`,
    turn: (share: number) => `\\frz${decimalText(roundTo(degrees * share, 5))}`,
  };
}

export interface Glide {
  /** Start of the movement, relative to the final position. */
  dx?: number;
  dy?: number;
  delay?: number;
  dur?: number;
  /** How far the movement goes beyond its end, as a share of the distance. */
  over?: number;
  /** Events with the same point move together. By default it is the layer's position. */
  at?: Pair;
  exit?: boolean;
}

/** Returns the glide of an event that starts `offset` ms into the motion, in sync with its group. */
export function glideAt(k: MotionKit, way: Glide = {}, offset = 0): string {
  const { dx = 0, dy = 0, delay = 0, dur = 460, over = 0.1, at = [k.X, k.Y], exit = true } = way;
  k.entered(delay + dur);
  if (Math.hypot(dx, dy) < 0.5) return '';
  const { origin, turn } = farAxis(at, dx, dy);
  const start = delay - offset;
  const [mid, end, last] = [start + Math.round(dur * 0.62), start + dur, k.ms - offset];
  const entry =
    end <= 0
      ? '\\frz0'
      : whole`${turn(1)}\\t(${start},${mid},0.45,${turn(-over)})\\t(${mid},${end},1.4,\\frz0)`;
  return origin + entry + (exit && hasExit(k) ? whole`\\t(${last - 200},${last},2.2,${turn(0.5)})` : '');
}

export const glide = (k: MotionKit, way: Glide = {}) => glideAt(k, way);

/** Uncovers a rectangle of the frame from the left (`dir` 1), the right (-1) or the bottom (2). */
export function unveil(
  k: MotionKit,
  x: number,
  y: number,
  w: number,
  h: number,
  delay = 0,
  dur = 420,
  dir = 1,
): string {
  k.entered(delay + dur);
  const [right, bottom] = [x + w, y + h];
  let sliver = clipRect(x, bottom - 1, right, bottom);
  if (dir === 1) sliver = clipRect(x, y, x + 1, bottom);
  if (dir === -1) sliver = clipRect(right - 1, y, right, bottom);
  return whole`${sliver}\\t(${delay},${delay + dur},0.4,${clipRect(x, y, right, bottom)})`;
}

/**
 * Returns two movements of a cover: it comes in straight with `move` and leaves in the same direction with `tags`. The
 * text on it uses `tags` too.
 */
export function coverMove(
  k: MotionKit,
  x: number,
  y: number,
  dx: number,
  dy: number,
  {
    delay = 0,
    dur = 300,
    out = 260,
    at = [x, y],
  }: { delay?: number; dur?: number; out?: number; at?: Pair } = {},
): { move: Move; tags: string } {
  k.entered(delay + dur);
  const { origin, turn } = farAxis(at, dx, dy);
  return {
    move: [x + dx, y + dy, x, y, delay, delay + dur],
    tags: hasExit(k) && out > 0 ? `${origin}\\t(${k.ms - out},${k.ms},1.6,${turn(-1.1)})` : '',
  };
}
