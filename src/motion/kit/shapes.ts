/** Vector shapes of the kit. Sizes are pixels of the frame. Each shape has its own box with 0, 0 at the top left. */

import { clamp } from '#shared/numbers.ts';
import {
  KAPPA,
  type Pair,
  pairText,
  polygon,
  rectPath,
  scalePath,
  shiftPath,
  times,
  whole,
} from './paths.ts';

/** Writes many points after a single `l`. */
const outline = ([first, ...rest]: Pair[]) => `m ${pairText(first!)} l ${rest.map(pairText).join(' ')}`;

export function rrect(w: number, h: number, radius: number): string {
  const R = Math.max(0, Math.min(radius, w / 2, h / 2));
  if (R === 0) return rectPath(0, 0, w, h);
  const k = R * KAPPA;
  return [
    whole`m ${R} 0 l ${w - R} 0 b ${w - R + k} 0 ${w} ${R - k} ${w} ${R}`,
    whole`l ${w} ${h - R} b ${w} ${h - R + k} ${w - R + k} ${h} ${w - R} ${h}`,
    whole`l ${R} ${h} b ${R - k} ${h} 0 ${h - R + k} 0 ${h - R}`,
    whole`l 0 ${R} b 0 ${R - k} ${R - k} 0 ${R} 0`,
  ].join(' ');
}

export function disc(d: number): string {
  const a = d / 2;
  const [near, far] = [a - a * KAPPA, a + a * KAPPA];
  return [
    whole`m ${d} ${a} b ${d} ${far} ${far} ${d} ${a} ${d} b ${near} ${d} 0 ${far} 0 ${a}`,
    whole`b 0 ${near} ${near} 0 ${a} 0 b ${far} 0 ${d} ${near} ${d} ${a}`,
  ].join(' ');
}

/** Returns a ring segment around (c, c) with outer radius R and thickness t. Degrees run clockwise from 12 o'clock. */
export function arc(c: number, R: number, t: number, a0: number, a1: number): string {
  const steps = clamp(Math.ceil(Math.abs(a1 - a0) / 6), 2, 720);
  const edge = (radius: number) =>
    times(steps + 1, (i): Pair => {
      const angle = ((a0 + ((a1 - a0) * i) / steps - 90) * Math.PI) / 180;
      return [c + Math.cos(angle) * radius, c + Math.sin(angle) * radius];
    });
  return outline([...edge(R), ...edge(R - t).reverse()]);
}

export const checkMark = (s: number) =>
  scalePath('m 0.08 0.52 l 0.24 0.36 l 0.38 0.62 l 0.76 0.12 l 0.92 0.28 l 0.38 0.864', s);

export const arrowDown = (w: number, h: number) =>
  scalePath('m 0.33 0 l 0.67 0 l 0.67 0.58 l 1 0.58 l 0.5 1 l 0 0.58 l 0.33 0.58', w, h);

export const arrowRight = (w: number, h: number) =>
  scalePath('m 0 0.33 l 0.58 0.33 l 0.58 0 l 1 0.5 l 0.58 1 l 0.58 0.67 l 0 0.67', w, h);

/** Returns a location pin that is 1.3 s high. */
export const pin = (s: number) =>
  scalePath(
    'm 0.5 1.3 b 0.1 0.8 0 0.62 0 0.5 b 0 0.225 0.225 0 0.5 0 b 0.775 0 1 0.225 1 0.5 b 1 0.62 0.9 0.8 0.5 1.3',
    s,
  );

/** Returns a star burst. `inner` is the radius between the spikes, as a share of the outer radius. */
export function spikes(d: number, points = 12, inner = 0.7): string {
  const c = d / 2;
  return outline(
    times(2 * points, (i): Pair => {
      const radius = i % 2 ? inner * c : c;
      const angle = (i / points) * Math.PI;
      return [c + Math.cos(angle) * radius, c + Math.sin(angle) * radius];
    }),
  );
}

export const thumb = (s: number) =>
  scalePath(
    `m 0.3 0.45 l 0.5 0.08 b 0.6 0.02 0.72 0.1 0.66 0.3 l 0.62 0.4 l 0.92 0.4 b 1 0.42 1 0.52 0.95 0.56
     l 0.85 0.92 b 0.82 0.98 0.78 1 0.72 1 l 0.3 1 m 0 0.45 l 0.22 0.45 l 0.22 1 l 0 1`,
    s,
  );

export const bell = (s: number) =>
  scalePath(
    `m 0.1 0.78 b 0.2 0.62 0.2 0.5 0.2 0.4 b 0.2 0.18 0.34 0.06 0.5 0.06 b 0.66 0.06 0.8 0.18 0.8 0.4
     b 0.8 0.5 0.8 0.62 0.9 0.78 m 0.4 0.84 l 0.6 0.84 b 0.6 0.96 0.4 0.96 0.4 0.84`,
    s,
  );

export const bulb = (s: number) => `${disc(0.8 * s)} ${rectPath(0.24 * s, 0.78 * s, 0.56 * s, s)}`;

export const triangle = (s: number) => scalePath('m 0.5 0 l 1 0.88 l 0 0.88', s);

/** The two rings extend 0.1 s above the box. */
export function calendar(s: number): string {
  const ring = (left: number, right: number) => rectPath(left * s, -0.1 * s, right * s, 0.12 * s);
  return `${rrect(s, 0.86 * s, 0.12 * s)} ${ring(0.22, 0.32)} ${ring(0.68, 0.78)}`;
}

export const cursor = (s: number) =>
  scalePath('m 0 0 l 0.72 0.6 l 0.4 0.62 l 0.58 1 l 0.44 1.06 l 0.26 0.68 l 0 0.9', s);

export const heart = (s: number) =>
  scalePath(
    `m 0.5 1 b 0.1 0.62 0 0.4 0 0.26 b 0 0.06 0.16 0 0.29 0 b 0.41 0 0.5 0.1 0.5 0.2 b 0.5 0.1 0.59 0 0.71 0
     b 0.84 0 1 0.06 1 0.26 b 1 0.4 0.9 0.62 0.5 1`,
    s,
    0.9 * s,
  );

export const teardrop = (s: number) =>
  scalePath(
    'm 0.5 0 b 0.62 0.3 1 0.5 1 0.68 b 1 0.9 0.78 1 0.5 1 b 0.22 1 0 0.9 0 0.68 b 0 0.5 0.38 0.3 0.5 0',
    0.7 * s,
    s,
  );

export const sparkleStar = (s: number) =>
  scalePath(
    'm 0.5 0 b 0.6 0.4 0.6 0.4 1 0.5 b 0.6 0.6 0.6 0.6 0.5 1 b 0.4 0.6 0.4 0.6 0 0.5 b 0.4 0.4 0.4 0.4 0.5 0',
    s,
  );

/** Returns rays from radius r0 to r1 around (r1, r1). They narrow to a quarter of their width. */
export function burstLines(r0: number, r1: number, count: number, width: number): string {
  return times(count, (i) => {
    const angle = (i / count) * 2 * Math.PI;
    const [nx, ny] = [Math.cos(angle), Math.sin(angle)];
    const corner = (radius: number, side: number): Pair => [
      r1 + nx * radius - (ny * width * side) / 2,
      r1 + ny * radius + (nx * width * side) / 2,
    ];
    return polygon([corner(r0, 1), corner(r1, 0.25), corner(r1, -0.25), corner(r0, -1)]);
  }).join(' ');
}

export function person(s: number): string {
  const head = shiftPath(disc(0.36 * s), 0.32 * s, 0.16 * s);
  return `${head} ${scalePath('m 0.14 0.92 b 0.14 0.6 0.86 0.6 0.86 0.92', s)}`;
}

/** Returns three paths, one for each shade. The cells overlap by a pixel to hide gaps. */
export function mosaicCells(w: number, h: number, cols: number, rows: number): string[] {
  const [cw, ch] = [w / cols, h / rows];
  const shades: string[][] = [[], [], []];
  for (let j = 0; j < rows; j += 1) {
    for (let i = 0; i < cols; i += 1) {
      const cell = rectPath(i * cw, j * ch, i * cw + cw + 1, j * ch + ch + 1);
      shades[(7 * i + 5 * j + ((i * j) % 3)) % 3]!.push(cell);
    }
  }
  return shades.map((cells) => cells.join(' '));
}
