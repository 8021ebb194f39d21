/** Draws the objects of the themed sets. Repeated parts are combined into one path, so that there are few events. */

import type { MotionKit } from '../kit/motion-kit.ts';
import { type Pair, rectPath, scalePath, times, whole } from '../kit/paths.ts';
import { appear, scaleKeys } from './keyframes.ts';
import { BLACK, FONTS, WHITE } from './looks.ts';
import { leafPath, ringPath, stepsFrom } from './patterns.ts';
import { seeded } from './scatter.ts';
import type { Entrance } from './scene-materials.ts';
import { barsAlong, curvePoints, segPath } from './strokes.ts';
import { blur, emit } from './text.ts';

interface PropLayer {
  dx?: number;
  dy?: number;
  /** Milliseconds after the object's own delay. */
  late?: number;
  fill?: string;
  /** Blur in units. */
  soft?: number;
  /** Tags that are placed first. */
  head?: string;
}

/** Writes the layers of an object at x, y. Each fades in with its own duration. */
function layersAt(k: MotionKit, x: number, y: number, { delay = 0, tags = '' }: Entrance) {
  return (
    path: string,
    color: string,
    fade: number,
    { dx = 0, dy = 0, late = 0, fill, soft, head = '' }: PropLayer = {},
  ) => {
    const own = head + (soft ? blur(soft * k.U) : '') + appear(k, delay + late, fade, { fill });
    k.shape(x + dx, y + dy, path, { color, tags: own + tags });
  };
}

function woodGrain(k: MotionKit, w: number, h: number, t: number): string {
  const rand = seeded(17);
  return times(4, (line) => {
    const off = t * (0.18 + 0.2 * line);
    function wave(x: number, y: number, length: number, upright: boolean): string {
      const points = times(17, (s): Pair => {
        const [along, across] = [(length * s) / 16, 0.05 * t * Math.sin(0.9 * s + 2 * line + 0.6 * rand())];
        return upright ? [x + across, y + along] : [x + along, y + across];
      });
      return barsAlong(points, Math.max(1, 1.6 * k.U));
    }
    const rails = [off, h - t + off].map((y) => wave(t, y, w - 2 * t, false));
    const stiles = [off, w - t + off].map((x) => wave(x, 0, h, true));
    return [...rails, ...stiles].join(' ');
  }).join(' ');
}

/** x, y, w and h are the frame's outer box, and t is its thickness. */
export function woodFrame(k: MotionKit, x: number, y: number, w: number, h: number, t: number): void {
  const { U } = k;
  const wood = '#9a6236';
  const layer = layersAt(k, x, y, {});
  const mitres = [
    segPath(0, 0, t, t, 2 * U),
    segPath(w, 0, w - t, t, 2 * U),
    segPath(0, h, t, h - t, 2 * U),
    segPath(w, h, w - t, h - t, 2 * U),
  ];
  layer(k.rrect(w, h, 10 * U), BLACK, 200, { dy: 14 * U, soft: 20, fill: '70' });
  layer(ringPath(k, w, h, t, 10 * U), wood, 160);
  layer(woodGrain(k, w, h, t), k.mixColor(wood, BLACK, 0.35), 160, { fill: '70' });
  layer(mitres.join(' '), k.mixColor(wood, BLACK, 0.5), 160, { fill: '50' });
  layer(rectPath(10 * U, 0, w - 10 * U, 3 * U), k.mixColor(wood, WHITE, 0.35), 160, { fill: '40' });
  layer(ringPath(k, w - 2 * t, h - 2 * t, 10 * U), BLACK, 200, { dx: t, dy: t, soft: 8, fill: '60' });
}

/** Draws a postage stamp. Its perforation has the colour `paper` of the sheet below it. */
export function postage(
  k: MotionKit,
  cx: number,
  cy: number,
  w: number,
  h: number,
  options: Entrance & { color: string; paper?: string },
): void {
  const { color, paper = '#f4ecd8', delay = 0, tags = '' } = options;
  const { U } = k;
  const [x, y] = [cx - w / 2, cy - h / 2];
  const d = Math.max(6 * U, w / 11);
  const along = (length: number) => stepsFrom(0.5 * d, 1.5 * d, (at) => at < length);
  const bite = (bx: number, by: number) => k.shiftPath(k.disc(d), bx - d / 2, by - d / 2);
  const bites = [
    ...along(w).flatMap((at) => [bite(at, 0), bite(at, h)]),
    ...along(h).flatMap((at) => [bite(0, at), bite(w, at)]),
  ];
  const layer = layersAt(k, x, y, options);
  layer(rectPath(0, 0, w, h), BLACK, 160, { dx: 3 * U, dy: 6 * U, soft: 6, fill: 'A0' });
  layer(rectPath(0, 0, w, h), '#fffdf7', 120);
  layer(bites.join(' '), paper, 120);

  const m = 0.14 * w;
  const [iw, ih] = [w - 2 * m, h - 2 * m];
  const picture = layersAt(k, x + m, y + m, options);
  const hills = scalePath('m 0 0.45 l 0.34 0 l 0.58 0.3 l 0.76 0.12 l 1 0.45', iw, ih);
  picture(rectPath(0, 0, iw, ih), color, 120, { late: 40 });
  picture(k.disc(0.26 * iw), '#ffe9a8', 120, { dx: 0.62 * iw, dy: 0.14 * ih, late: 60 });
  picture(hills, k.mixColor(color, BLACK, 0.35), 120, { dy: 0.55 * ih, late: 60 });
  emit(k, x + m + 0.08 * iw, y + m + 0.06 * ih, '500', 0.13 * h, {
    an: 7,
    tags: `${FONTS.heavy}\\bord0\\shad0${appear(k, delay + 80, 120)}${tags}`,
  });
}

/** Draws n rings along the top edge of a page. */
export function spiralRings(
  k: MotionKit,
  x: number,
  y: number,
  w: number,
  n: number,
  options: Entrance = {},
): void {
  const { U } = k;
  const row = (path: string, dx: number, dy: number) =>
    times(n, (index) => k.shiftPath(path, x + (w / n) * (index + 0.5) + dx * U, y + dy * U)).join(' ');
  const rings = row(k.rrect(10 * U, 52 * U, 5 * U), -5, -24);
  const layer = layersAt(k, 0, 0, options);
  layer(row(k.disc(16 * U), -8, 18), '#3a3a44', 140);
  layer(k.shiftPath(rings, 2 * U, 4 * U), BLACK, 160, { soft: 3, fill: '90' });
  layer(rings, '#9ea3ad', 140);
  layer(row(k.rrect(3 * U, 34 * U, 1.5 * U), -3, -18), '#f2f4f7', 140, { fill: '30' });
}

export interface SprigOptions extends Entrance {
  colors?: readonly [even: string, odd: string, stem: string];
  count?: number;
}

/**
 * Draws a branch of length L whose leaves grow one by one. A `deg` of 0 points to the right, and angles run clockwise.
 */
export function leafSprig(
  k: MotionKit,
  x: number,
  y: number,
  L: number,
  deg: number,
  options: SprigOptions = {},
): void {
  const { colors = ['#4f8f3a', '#6aa84f', '#3d7a2c'], delay = 0, tags = '', count = 5 } = options;
  const [dx, dy] = [L * Math.cos((deg * Math.PI) / 180), L * Math.sin((deg * Math.PI) / 180)];
  const stem = curvePoints(
    [x, y],
    [x + 0.5 * dx - 0.08 * dy, y + 0.5 * dy + 0.08 * dx],
    [x + dx, y + dy],
    12,
  );
  layersAt(k, 0, 0, options)(barsAlong(stem, 4 * k.U), colors[2], 160);
  for (let leaf = 0; leaf < count; leaf += 1) {
    const [bx, by] = stem[Math.round(12 * (0.22 + (0.78 * leaf) / count))]!;
    const turn = `${whole`\\org(${bx},${by})`}\\frz${-(deg + (leaf % 2 ? 1 : -1) * (38 - 4 * leaf))}`;
    const size = L * (0.5 - 0.05 * leaf);
    const at = delay + 80 + 70 * leaf;
    const color = colors[leaf % 2]!;
    const layer = layersAt(k, bx, by, { delay: at, tags: scaleKeys(k, at, 0, [[220, 100, 0.6]]) + tags });
    layer(leafPath(size), color, 100, { head: turn });
    const vein = segPath(0, 0, 0.86 * size, 0, Math.max(1, 2 * k.U));
    layer(vein, k.mixColor(color, WHITE, 0.35), 100, { head: turn, fill: '50' });
  }
}

/** Draws light from a window with the shadows of blinds over a box. `clip` is the tag that limits them to the box. */
export function lightBeams(
  k: MotionKit,
  x: number,
  y: number,
  w: number,
  h: number,
  options: Entrance & { clip?: string } = {},
): void {
  const { U } = k;
  const lean = Math.min(0.55 * h, 0.3 * w);
  const beams = times(3, (index) => {
    const left = x + w * (0.12 + 0.22 * index);
    const right = left + w * (0.08 + 0.05 * (index % 2));
    return whole`m ${left} ${y} l ${right} ${y} l ${right + lean} ${y + h} l ${left + lean} ${y + h}`;
  });
  const slope = Math.min(0.08 * w, 0.3 * h);
  const blinds = stepsFrom(y + slope, 34 * U, (top) => top + 12 * U < y + h).map(
    (top) =>
      whole`m ${x} ${top} l ${x + w} ${top - slope} l ${x + w} ${top - slope + 12 * U} l ${x} ${top + 12 * U}`,
  );
  const layer = layersAt(k, 0, 0, options);
  layer(beams.join(' '), WHITE, 500, { head: options.clip, soft: 18, fill: 'D8' });
  layer(blinds.join(' '), BLACK, 400, { head: options.clip, late: 200, soft: 3, fill: 'B8' });
}
