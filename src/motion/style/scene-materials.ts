/**
 * Draws things with a surface: chips, paper, tape, old film and neon. `tags` is added to the end of every layer's tags.
 */

import { clipRect, type MotionKit, type Move } from '../kit/motion-kit.ts';
import { polygon, times, whole } from '../kit/paths.ts';
import { appear, every } from './keyframes.ts';
import { BLACK, FONTS, INFO_FONTS, onColor, WHITE } from './looks.ts';
import { ringPath } from './patterns.ts';
import { speckle } from './scatter.ts';
import { blur, emit, infoWidth, type Parts, stroke, tracking } from './text.ts';

/** Time at which a material appears, and the movement that it shares with its group. */
export interface Entrance {
  delay?: number;
  tags?: string;
}

export interface PillOptions extends Entrance {
  fill: string;
  ink?: string;
  font?: string;
  /** `padX` and `height` are shares of the font size. */
  padX?: number;
  height?: number;
  fade?: number;
  glow?: boolean;
  track?: number;
}

/** Draws a glossy capsule around a text. All layers are centred, so that they scale around the same point. */
export function pill(k: MotionKit, cx: number, cy: number, text: string, px: number, options: PillOptions) {
  const { fill, ink = onColor(fill), font = INFO_FONTS.title, padX = 0.62, height = 1.62 } = options;
  const { delay = 0, fade = 120, tags = '', glow = true, track = -0.01 } = options;
  const [w, h] = [infoWidth(text, px, track) + 2 * px * padX, px * height];
  const [x, y] = [cx - w / 2, cy - h / 2];
  const path = k.rrect(w, h, h / 2);
  const layer = (color: string, own: string, dy = 0) =>
    k.shape(cx, cy + dy, path, { an: 5, color, tags: own + tags });
  if (glow) layer(fill, blur(0.45 * px) + appear(k, delay, 2 * fade, { fill: '90' }));
  layer(BLACK, blur(0.22 * px) + appear(k, delay, 2 * fade, { fill: '88' }), 0.12 * px);
  layer(fill, appear(k, delay, fade));
  layer(
    WHITE,
    clipRect(x - 2 - h, y - 2 - h, x + w + 2 + h, y + 0.48 * h) + appear(k, delay, fade, { fill: 'C8' }),
  );
  const lettering = `${font}${tracking(px, track)}\\bord0\\shad0${appear(k, delay, fade)}${tags}`;
  emit(k, cx, cy + 0.02 * px, text, px, { color: ink, tags: lettering });
  return { w, h, x, y };
}

/** A fall from `dy` above the final place. It lasts from `t0` to `t1`. */
export type Drop = readonly [dy: number, t0: number, t1: number];

const falling = (x: number, y: number, drop?: Drop): Move | undefined =>
  drop && [x, y - drop[0], x, y, drop[1], drop[2]];

export interface PaperOptions extends Entrance {
  color?: string;
  /** Units. */
  radius?: number;
  fade?: number;
  grain?: boolean;
  curl?: boolean;
  seed?: number;
  /** Scales the offset of the larger shadow. 0 draws no shadows. */
  shadow?: number;
  drop?: Drop;
}

/** Draws a sheet of paper with depth, grain and a curled corner, positioned by its top left. Returns its path. */
export function paper(
  k: MotionKit,
  x: number,
  y: number,
  w: number,
  h: number,
  options: PaperOptions = {},
): string {
  const { color = '#fbf6ea', radius = 6, delay = 0, fade = 140, tags = '' } = options;
  const { grain = true, curl = true, seed = 5, shadow = 1, drop } = options;
  const { U } = k;
  const sheet = k.rrect(w, h, radius * U);
  const shown = (fill: string) => appear(k, delay, fade, { fill });
  const layer = (dx: number, dy: number, path: string, fill: string, own: string) =>
    k.shape(x + dx, y + dy, path, { color: fill, tags: own + tags, move: falling(x + dx, y + dy, drop) });
  if (shadow) {
    layer(6 * U, 18 * U * shadow, sheet, BLACK, blur(22 * U) + appear(k, delay, 2 * fade, { fill: '70' }));
    layer(2 * U, 5 * U, sheet, BLACK, blur(4 * U) + shown('A0'));
  }
  layer(0, 0, sheet, color, shown('00'));
  if (grain) {
    const specks = speckle(0, 0, w, h, { count: Math.round((w * h) / (2600 * U * U)), seed, size: 1.6 * U });
    layer(0, 0, specks, k.mixColor(color, BLACK, 0.18), shown('B0'));
  }
  if (curl) {
    const c = 0.22 * Math.min(w, h);
    layer(w - c, h - c, whole`m ${c} 0 l ${c} ${c} l 0 ${c}`, BLACK, blur(0.35 * c) + shown('D8'));
  }
  return sheet;
}

/** Draws a transparent strip of tape with torn ends. */
export function tape(
  k: MotionKit,
  cx: number,
  cy: number,
  w: number,
  h: number,
  {
    color = WHITE,
    alpha = '58',
    delay = 0,
    tags = '',
    drop,
  }: Entrance & { color?: string; alpha?: string; drop?: Drop } = {},
): void {
  const notch = (step: number) => (step % 2) * 0.12 * h;
  const path = polygon([
    [0, 0],
    ...times(6, (step) => [w - notch(step), (step * h) / 5] as const),
    [0, h],
    ...[4, 3, 2, 1].map((step) => [notch(step), (step * h) / 5] as const),
  ]);
  const [x, y] = [cx - w / 2, cy - h / 2];
  k.shape(x, y, path, {
    color,
    tags: appear(k, delay, 120, { fill: alpha }) + tags,
    move: falling(x, y, drop),
  });
}

/** Darkens the frame's edge. `band` is a share of the frame's short side. */
export function vignette(
  k: MotionKit,
  { color = BLACK, alpha = '40', delay = 0, fade = 260, band = 0.2, tags = '' } = {},
): void {
  const t = band * Math.min(k.W, k.H);
  // The band extends beyond the frame, because the blur would otherwise make the edge lighter again.
  k.shape(-t, -t, ringPath(k, k.W + 2 * t, k.H + 2 * t, 2 * t), {
    color,
    tags: blur(0.55 * t) + appear(k, delay, fade, { fill: alpha }) + tags,
  });
}

/** Returns tags that take effect within one millisecond. */
export const switchAt = (at: number, tags: string) => `\\t(${at},${at + 1},${tags})`;

/** Draws three alternating layers of dust and a scratch. This doesn't count as an entrance. */
export function filmGrain(
  k: MotionKit,
  { color = WHITE, alpha = 'A0', count = 46, delay = 0, period = 240 } = {},
): void {
  const { W, H, U } = k;
  const flash = (from: number, to: number, level: string) =>
    switchAt(from, `\\1a&H${level}&`) + switchAt(to, '\\1a&HFF&');
  for (const turn of [0, 1, 2]) {
    const shown = every(k, period, delay, 20, (at) =>
      flash(at + (turn * period) / 3, at + ((turn + 1) * period) / 3, alpha),
    );
    k.shape(0, 0, speckle(0, 0, W, H, { count, seed: 11 + 7 * turn, size: 2.4 * U }), {
      color,
      tags: `\\1a&HFF&${shown}`,
    });
  }
  const x = 0.31 * W;
  k.shape(0, 0, whole`m ${x} 0 l ${x + 2 * U} 0 l ${x + 3 * U} ${H} l ${x + U} ${H}`, {
    color,
    tags: `\\1a&HFF&${every(k, 1300, delay + 400, 6, (at) => flash(at, at + 90, 'B0'))}`,
  });
}

/** How a sign switches on: milliseconds and alpha. Without an alpha, the layer's own one is used. */
const NEON_FLICKER: [at: number, alpha?: string][] = [
  [0, 'FF'],
  [60],
  [110, 'C0'],
  [170],
  [260, 'A0'],
  [300],
  [420, '60'],
  [460],
];

/** The lit sign gets darker now and then. */
export function neonFlicker(k: MotionKit, delay: number, alpha: string): string {
  const level = (value: string) => `\\1a&H${value}&\\3a&H${value}&`;
  const start = NEON_FLICKER.map(([at, value = alpha]) => switchAt(delay + at, level(value))).join('');
  const dip = (at: number) => switchAt(at, level('B0')) + switchAt(at + 70, level(alpha));
  k.entered(delay + 460);
  return level('FF') + start + every(k, 2300, delay + 1500, 4, dip);
}

export interface NeonOptions extends Entrance {
  color: string;
}

/** Draws a wide glow, a narrow one, and the tube with its white core. */
export function neonText(
  k: MotionKit,
  x: number,
  y: number,
  text: Parts,
  px: number,
  {
    color,
    font = FONTS.round,
    delay = 0,
    an = 5,
    tags = '',
    track = 0.02,
  }: NeonOptions & { font?: string; an?: number; track?: number },
): void {
  function layer(fill: string, width: number, soft: number, alpha: string): void {
    const own = `${font}${tracking(px, track)}\\shad0${stroke(k, color, width * px)}${blur(Math.max(1, soft * px))}`;
    emit(k, x, y, text, px, { an, color: fill, tags: own + neonFlicker(k, delay, alpha) + tags });
  }
  layer(color, 0.2, 0.34, '90');
  layer(color, 0.08, 0.1, '30');
  layer(k.mixColor(color, WHITE, 0.75), 0.035, 0.02, '00');
}

/** Draws the same glow along the outline of a path. `px` determines the thickness of the tube. */
export function neonShape(
  k: MotionKit,
  x: number,
  y: number,
  path: string,
  px: number,
  { color, delay = 0, tags = '' }: NeonOptions,
): void {
  // The flicker sets the alpha of the whole shape. So the fill must be hidden again after each change.
  const hollow = `\\1a&HFF&${switchAt(0, '\\1a&HFF&')}`;
  const layer = (own: string, alpha: string) =>
    k.shape(x, y, path, { color, tags: own + neonFlicker(k, delay, alpha) + hollow + tags });
  layer(stroke(k, color, 0.16 * px) + blur(Math.max(1, 0.3 * px)), '90');
  layer(stroke(k, color, 0.06 * px) + blur(Math.max(1, 0.08 * px)), '30');
  layer(stroke(k, k.mixColor(color, WHITE, 0.7), 0.025 * px), '00');
}
