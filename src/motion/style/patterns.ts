/** Paths of frames, patterns and icons. Each has its point 0, 0 at the top left. */

import type { MotionKit } from '../kit/motion-kit.ts';
import { type Pair, polygon, rectPath, scalePath, times, whole } from '../kit/paths.ts';

/** Returns `first`, `first + step` and so on while `goesOn` returns true, or none for a step that would never end. */
export function stepsFrom(first: number, step: number, goesOn: (at: number) => boolean): number[] {
  const found: number[] = [];
  for (let at = first; step > 0 && goesOn(at); at += step) found.push(at);
  return found;
}

/** Returns a frame of thickness t. The inner rectangle runs in the opposite direction, which makes it a hole. */
export function ringPath(k: MotionKit, w: number, h: number, t: number, r = 0): string {
  return whole`${k.rrect(w, h, r)} m ${t} ${t} l ${t} ${h - t} l ${w - t} ${h - t} l ${w - t} ${t}`;
}

/** Returns a rectangle whose corners are cut off in two steps of size c. */
export function pixelRectPath(w: number, h: number, c: number): string {
  const stairs: Pair[] = [
    [2 * c, 0],
    [2 * c, c],
    [c, c],
    [c, 2 * c],
    [0, 2 * c],
  ];
  const back = stairs.toReversed();
  return polygon([
    stairs[0]!,
    ...stairs.map(([x, y]): Pair => [w - x, y]),
    ...back.map(([x, y]): Pair => [w - x, h - y]),
    ...stairs.map(([x, y]): Pair => [x, h - y]),
    ...back.slice(0, -1),
  ]);
}

/** Returns the holes of a film strip, each s wide and centred in w. */
export function sprocketRow(k: MotionKit, w: number, s: number, step: number): string {
  const count = Math.max(2, Math.floor(w / step));
  const start = (w - (count - 1) * step - s) / 2;
  const hole = k.rrect(s, 0.72 * s, 0.18 * s);
  return times(count, (index) => k.shiftPath(hole, start + index * step, 0)).join(' ');
}

/** Returns the slanted stripes of an airmail border of thickness t. */
export function airmailStripes(w: number, h: number, t: number, step: number): { red: string; blue: string } {
  const half = step / 2;
  const along = (length: number) => stepsFrom(t, step, (at) => at + half <= length);
  const lying = (at: number, y: number) =>
    whole`m ${at} ${y} l ${at + half} ${y} l ${at + half - t} ${y + t} l ${at - t} ${y + t}`;
  const upright = (at: number, x: number) =>
    whole`m ${x} ${at} l ${x + t} ${at - t} l ${x + t} ${at - t + half} l ${x} ${at + half}`;
  const sides = [
    along(w).map((at) => `${lying(at, 0)} ${lying(at, h - t)}`),
    along(h).map((at) => `${upright(at, 0)} ${upright(at, w - t)}`),
  ];
  const everyOther = (first: number) =>
    sides.flatMap((stripes) => stripes.filter((_, index) => index % 2 === first)).join(' ');
  return { red: everyOther(0), blue: everyOther(1) };
}

/** Drawn half transparent, the crossings appear darker. */
export function gingham(w: number, h: number, c: number): { rows: string; cols: string } {
  const bands = (length: number, band: (from: number, to: number) => string) =>
    stepsFrom(0, 2 * c, (at) => at < length)
      .map((at) => band(at, Math.min(length, at + c)))
      .join(' ');
  return {
    rows: bands(h, (from, to) => rectPath(0, from, w, to)),
    cols: bands(w, (from, to) => rectPath(from, 0, to, h)),
  };
}

/** Returns lines of thickness t between cells of size c, without those on the outer edges. */
export function gridPath(w: number, h: number, c: number, t: number): string {
  const inside = (length: number) => stepsFrom(c, c, (at) => at < length - 1);
  return [
    ...inside(w).map((x) => rectPath(x, 0, x + t, h)),
    ...inside(h).map((y) => rectPath(0, y, w, y + t)),
  ].join(' ');
}

export function highlighterPath(w: number, h: number): string {
  const upper = times(13, (s): Pair => [(w * s) / 12, 0.04 * h * Math.sin(1.3 * s)]);
  const lower = times(13, (s): Pair => [(w * s) / 12 - 0.18 * h, h + 0.04 * h * Math.sin(1.7 * s + 1)]);
  return polygon([...upper, ...lower.reverse()]);
}

export const DOT_HEART = ['.##.##.', '#######', '#######', '.#####.', '..###..', '...#...'];
export const DOT_STAR = [
  '....#....',
  '...###...',
  '...###...',
  '#########',
  '.#######.',
  '..#####..',
  '..##.##..',
  '.##...##.',
  '.#.....#.',
];
export const DOT_COIN = ['.###.', '#####', '##.##', '#####', '.###.'];

/** Returns a square of size c for every "#". */
export function dotArt(rows: readonly string[], c: number): string {
  return rows
    .flatMap((row, y) =>
      [...row].flatMap((cell, x) => (cell === '#' ? rectPath(x * c, y * c, (x + 1) * c, (y + 1) * c) : [])),
    )
    .join(' ');
}

/** The plane's nose points to the right. */
export const planePath = (s: number) =>
  scalePath(
    `m 0.02 0.46 l 0.62 0.42 l 0.36 0.06 l 0.48 0.06 l 0.8 0.42 l 0.96 0.42 b 1.02 0.42 1.02 0.58 0.96 0.58
     l 0.8 0.58 l 0.48 0.94 l 0.36 0.94 l 0.62 0.58 l 0.02 0.54 l 0.02 0.46`,
    s,
  );

export const spoonPath = (s: number) =>
  scalePath(
    `m 0.12 0.17 b 0.12 0.04 0.32 0.04 0.32 0.17 b 0.32 0.28 0.25 0.33 0.24 0.36 l 0.25 0.97
     b 0.25 1 0.19 1 0.19 0.97 l 0.2 0.36 b 0.19 0.33 0.12 0.28 0.12 0.17`,
    s,
  );

export function forkPath(s: number): string {
  const tines = [0.1, 0.165, 0.23].map((x) => rectPath(x * s, 0.04 * s, (x + 0.03) * s, 0.24 * s));
  const handle = `m 0.1 0.22 l 0.26 0.22 b 0.26 0.32 0.22 0.36 0.21 0.37 l 0.21 0.97 b 0.21 1 0.15 1 0.15 0.97
    l 0.15 0.37 b 0.14 0.36 0.1 0.32 0.1 0.22`;
  return [...tines, scalePath(handle, s)].join(' ');
}

/** The leaf extends from its base at 0, 0 to the right. */
export const leafPath = (s: number) =>
  scalePath('m 0 0 b 0.25 -0.3 0.7 -0.28 1 0 b 0.7 0.28 0.25 0.3 0 0', s);

export interface BubbleOptions {
  radius?: number;
  /** Position of the tail's base as a share of the width. */
  tailX?: number;
  tail?: number;
  /** -1 bends the tail to the left, 1 to the right. */
  lean?: number;
  /** Width of the tail's base in units. */
  base?: number;
}

/** Returns a speech bubble. Box and tail run in the same direction, so that the fill has no gap where they overlap. */
export function bubblePath(
  k: MotionKit,
  w: number,
  h: number,
  options: BubbleOptions = {},
): { path: string; tip: Pair } {
  const { radius = Math.min(h / 2, 44 * k.U), tailX = 0.22, tail = 46, lean = -1, base = 54 } = options;
  const [bx, y0, half] = [w * tailX, h - 0.5 * radius, (base * k.U) / 2];
  const [tx, ty] = [bx + lean * 0.7 * tail, h + tail];
  const path = [
    k.rrect(w, h, radius),
    whole`m ${bx - half} ${y0} l ${bx + half} ${y0}`,
    whole`b ${bx + 0.7 * half} ${h + 0.35 * tail} ${tx + 0.35 * half} ${h + 0.75 * tail} ${tx} ${ty}`,
    whole`b ${tx + 0.15 * half} ${h + 0.55 * tail} ${bx - 0.6 * half} ${h + 0.2 * tail} ${bx - half} ${y0}`,
  ];
  return { path: path.join(' '), tip: [tx, ty] };
}
