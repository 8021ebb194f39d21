/** Returns scattered patterns. Each uses random numbers from a fixed seed, so that stage and film draw the same. */

import type { MotionKit } from '../kit/motion-kit.ts';
import { rectPath, times, whole } from '../kit/paths.ts';

/** Returns a function that gives the next random number from 0 up to 1. */
export function seeded(seed: number): () => number {
  const step = (state: number) => (state * 9301 + 49297) % 233280;
  let state = step(seed);
  return () => {
    state = step(state);
    return state / 233280;
  };
}

export interface Specks {
  count?: number;
  seed?: number;
  size?: number;
}

/** Returns small diamonds over a rectangle, with radii of 0.5 to 1.5 times `size`. */
export function speckle(
  x: number,
  y: number,
  w: number,
  h: number,
  { count = 60, seed = 3, size = 2 }: Specks = {},
): string {
  const rand = seeded(seed);
  return times(count, () => {
    const [cx, cy, r] = [x + rand() * w, y + rand() * h, size * (0.5 + rand())];
    return whole`m ${cx - r} ${cy} l ${cx} ${cy - r} l ${cx + r} ${cy} l ${cx} ${cy + r}`;
  }).join(' ');
}

/** Returns the tag that cuts specks out of the ink of a stamp or of chalk. A `size` of 1 means a radius of 3 units. */
export function inkGrain(
  k: MotionKit,
  x: number,
  y: number,
  w: number,
  h: number,
  { count, seed, size = 1 }: Specks = {},
): string {
  const specks = speckle(x, y, w, h, { count, seed, size: 3 * size * k.U });
  return specks && `\\iclip(${specks})`;
}

/** Returns thin wedges that point to the left. */
export function speedLines(
  x: number,
  y: number,
  w: number,
  h: number,
  { count = 14, seed = 9, thick = 4 } = {},
): string {
  const rand = seeded(seed);
  return times(count, () => {
    const ly = y + rand() * h;
    const length = w * (0.25 + 0.6 * rand());
    const lx = x + rand() * (w - length);
    const half = (thick * (0.5 + rand())) / 2;
    return whole`m ${lx} ${ly} l ${lx + length} ${ly - half} l ${lx + length} ${ly + half}`;
  }).join(' ');
}

/** Returns a thought cloud: round lobes around a core. They extend slightly beyond the box. */
export function cloudPath(k: MotionKit, w: number, h: number): string {
  const rand = seeded(4);
  const count = Math.max(9, Math.round((w + h) / (70 * k.U)));
  const lobes = times(count, (i) => {
    const angle = (2 * Math.PI * i) / count;
    const d = Math.min(w, h) * (0.42 + 0.16 * rand());
    const cx = w / 2 + Math.cos(angle) * (w / 2 - 0.42 * d);
    const cy = h / 2 + Math.sin(angle) * (h / 2 - 0.42 * d);
    return k.shiftPath(k.disc(d), cx - d / 2, cy - d / 2);
  });
  return [...lobes, k.shiftPath(k.rrect(0.8 * w, 0.66 * h, 0.3 * h), 0.1 * w, 0.17 * h)].join(' ');
}

export function barcodePath(w: number, h: number, seed = 3): string {
  const rand = seeded(seed);
  const modules = (most: number) => (1 + Math.floor(most * rand())) * (w / 70);
  const bars: string[] = [];
  for (let x = 0; x < w; ) {
    const bar = modules(3);
    if (x + bar > w) break;
    bars.push(rectPath(x, 0, x + bar, h));
    x += bar + modules(2);
  }
  return bars.join(' ');
}
