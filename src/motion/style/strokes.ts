/** Returns lines along points: straight, dashed and wavy ones, and animated brush strokes. */

import type { MotionKit } from '../kit/motion-kit.ts';
import { type Pair, polygon, times, whole } from '../kit/paths.ts';
import { BLACK } from './looks.ts';
import { blur } from './text.ts';

/** Returns a bar of thickness t from a to b. */
export function segPath(ax: number, ay: number, bx: number, by: number, t: number): string {
  const length = Math.hypot(bx - ax, by - ay) || 1;
  const [nx, ny] = [((-(by - ay) / length) * t) / 2, (((bx - ax) / length) * t) / 2];
  return whole`m ${ax + nx} ${ay + ny} l ${bx + nx} ${by + ny} l ${bx - nx} ${by - ny} l ${ax - nx} ${ay - ny}`;
}

/** Returns bars from each point to the next. */
export function barsAlong(points: readonly Pair[], t: number): string {
  return points
    .slice(1)
    .map((point, index) => segPath(...points[index]!, ...point, t))
    .join(' ');
}

/** A dash or gap that meets a corner continues along the next segment. */
export function dashPath(points: readonly Pair[], dash: number, gap: number, t: number): string {
  if (!(dash > 0 && gap > 0)) return '';
  const bars: string[] = [];
  let [on, spent] = [true, 0];
  for (const [index, [bx, by]] of points.slice(1).entries()) {
    const [ax, ay] = points[index]!;
    const length = Math.hypot(bx - ax, by - ay);
    const along = (way: number): Pair => [ax + ((bx - ax) * way) / length, ay + ((by - ay) * way) / length];
    for (let at = 0; at < length; ) {
      const run = on ? dash : gap;
      const step = Math.min(run - spent, length - at);
      if (on) bars.push(segPath(...along(at), ...along(at + step), t));
      at += step;
      spent += step;
      if (spent >= run - 0.01) [on, spent] = [!on, 0];
    }
  }
  return bars.join(' ');
}

/** Returns n + 1 points of the quadratic curve from a to b with the control point c. */
export function curvePoints(a: Pair, c: Pair, b: Pair, n = 24): Pair[] {
  return times(n + 1, (i) => {
    const t = i / n;
    const mix = (axis: 0 | 1) => (1 - t) ** 2 * a[axis] + 2 * (1 - t) * t * c[axis] + t ** 2 * b[axis];
    return [mix(0), mix(1)];
  });
}

/** Returns n lines with one and a half waves each. */
export function wavyLines(w: number, n: number, gap: number, t: number, amp: number): string {
  const wave = (y: number) =>
    times(21, (s): Pair => [(w * s) / 20, y + amp * Math.sin((3 * Math.PI * s) / 20)]);
  return times(n, (line) => barsAlong(wave(line * gap), t)).join(' ');
}

/** Returns the share of its width that a brush has at t from 0 to 1. It is thin at both ends. */
export function pressure(t: number, seed = 0): number {
  return (
    Math.max(0.18, Math.min(1, 0.32 + 3.2 * t, 4 * (1 - t) + 0.22)) * (0.9 + 0.1 * Math.sin(9 * t + seed))
  );
}

/** Returns the outline of a stroke with round ends and the given width at each point. */
export function brushPath(points: readonly Pair[], widths: readonly number[]): string {
  if (points.length < 2) return '';
  const last = points.length - 1;
  /** Returns the stroke's edge at a point: 0° is one side, 90° ahead, and 180° the other side. */
  function edge(index: number, degrees: number): Pair {
    const [x, y] = points[index]!;
    const [before, after] = [points[Math.max(0, index - 1)]!, points[Math.min(last, index + 1)]!];
    const [dx, dy] = [after[0] - before[0], after[1] - before[1]];
    const half = widths[index]! / 2 / (Math.hypot(dx, dy) || 1);
    const [side, ahead] = [Math.cos((degrees * Math.PI) / 180), Math.sin((degrees * Math.PI) / 180)];
    return [x + (dx * ahead - dy * side) * half, y + (dy * ahead + dx * side) * half];
  }
  return polygon([
    ...points.map((_, index) => edge(index, 0)),
    ...times(5, (step) => edge(last, 30 + 30 * step)),
    ...points.map((_, index) => edge(last - index, 180)),
    ...times(5, (step) => edge(0, 210 + 30 * step)),
  ]);
}

export interface StrokeOptions {
  color: string;
  /** Largest width of the stroke. */
  width: number;
  delay?: number;
  dur?: number;
  pieces?: number;
  shadow?: boolean;
  taper?: boolean;
  seed?: number;
  tags?: string;
}

/** Draws a brush stroke along points of the frame. Its pieces become visible one after another. */
export function drawStroke(k: MotionKit, points: readonly Pair[], options: StrokeOptions): void {
  const {
    color,
    width,
    delay = 0,
    dur = 480,
    pieces = 18,
    shadow = true,
    taper = true,
    seed = 0,
    tags = '',
  } = options;
  const last = points.length - 1;
  const widths = points.map((_, index) =>
    taper ? width * pressure(index / Math.max(1, last), seed) : width,
  );
  const count = Math.max(1, Math.min(pieces, last));
  const drawn = times(count, (piece) => {
    // Each piece of the stroke also contains the first point of the next one, so that no gaps are visible.
    const range = [Math.floor((piece * last) / count), Math.floor(((piece + 1) * last) / count) + 2] as const;
    const at = delay + (dur * piece) / count;
    return {
      path: brushPath(points.slice(...range), widths.slice(...range)),
      shown: (alpha: string) => whole`\\1a&HFF&\\t(${at},${at + 1},\\1a&H${alpha}&)${tags}`,
    };
  });
  for (const { path, shown } of shadow ? drawn : []) {
    const soft = blur(Math.max(1, 4 * k.U));
    k.shape(0, 0, k.shiftPath(path, 2 * k.U, 4 * k.U), { color: BLACK, tags: soft + shown('90') });
  }
  for (const { path, shown } of drawn) k.shape(0, 0, path, { color, tags: shown('00') });
  k.entered(delay + dur);
}
