/** Draws marks on a spot of the video: hand-drawn strokes, a magnifying glass and rubber stamps. */

import type { MotionThemeId } from '../catalogue.ts';
import type { MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  blur,
  curvePoints,
  dataLook,
  drawStroke,
  every,
  INK,
  inkGrain,
  type Pair,
  polygon,
  roomOf,
  scale,
  scaleKeys,
  stroke,
  themeId,
  times,
  WHITE,
  whole,
} from '../style/index.ts';
import { hollow, popIn } from './pieces.ts';

const MARK: Readonly<Record<MotionThemeId, string>> = {
  ink: '#ff3d6e',
  white: '#ffffff',
  yellow: '#ffd23f',
  red: '#ff3030',
  blue: '#3a86ff',
};

export const markColor = (k: MotionKit) => MARK[themeId(k)];

/** Simulates a shaky hand. The result is always the same. */
const wobble = (seed: number, i: number, amount: number) =>
  (0.6 * Math.sin(1.7 * i + seed) + 0.4 * Math.sin(0.53 * i + 2.1 * seed)) * amount;

const trembling = (k: MotionKit, points: readonly Pair[], seedX: number, seedY: number) =>
  points.map(([x, y], i): Pair => [x + wobble(seedX, i, 2 * k.U), y + wobble(seedY, i, 2 * k.U)]);

const between = ([x0, y0]: Pair, [x1, y1]: Pair, count: number) =>
  times(count, (i): Pair => [x0 + ((x1 - x0) * i) / (count - 1), y0 + ((y1 - y0) * i) / (count - 1)]);

const turned = ([x, y]: Pair, angle: number): Pair => [
  x * Math.cos(angle) - y * Math.sin(angle),
  x * Math.sin(angle) + y * Math.cos(angle),
];

/** Draws a stroke through points around the layer's position. `width` is in units. */
function handStroke(
  k: MotionKit,
  points: readonly Pair[],
  pen: Record<'width' | 'delay' | 'dur' | 'pieces' | 'seed', number>,
): void {
  const inFrame = points.map(([x, y]): Pair => [k.X + x, k.Y + y]);
  drawStroke(k, inFrame, { ...pen, color: markColor(k), width: pen.width * k.U });
}

/** The loop continues past its start, slightly wider and higher. */
export function circle(k: MotionKit): void {
  const { U } = k;
  const rx = Math.min(300 * U, roomOf(k) / 2 - 20 * U);
  const points = times(65, (i) => {
    const t = i / 64;
    const [angle, r] = [((200 + 395 * t) * Math.PI) / 180, rx * (1 + 0.05 * t)];
    const x = Math.cos(angle) * r + wobble(1, i, 4 * U);
    return turned([x, Math.sin(angle) * 0.42 * r - 6 * U * t + wobble(2, i, 3 * U)], -0.06);
  });
  handStroke(k, points, { width: 15, delay: 80, dur: 560, pieces: 28, seed: 1 });
}

export function underline(k: MotionKit): void {
  const { U } = k;
  const half = Math.min(280 * U, roomOf(k) / 2 - 20 * U);
  const line = (from: number, to: number, depth: number, seed: number) =>
    between([from * half, depth * U], [to * half, (depth - 10) * U], 25).map(
      ([x, y], i): Pair => [x, y + 6 * U * Math.sin((Math.PI * i) / 24) + wobble(seed, i, 2 * U)],
    );
  handStroke(k, line(-1, 1, 0, 3), { width: 16, delay: 60, dur: 360, pieces: 14, seed: 3 });
  handStroke(k, line(-0.72, 0.86, 28, 5), { width: 12, delay: 420, dur: 300, pieces: 12, seed: 5 });
}

export function arrow(k: MotionKit): void {
  const { U } = k;
  const s = Math.min(U, roomOf(k) / 660);
  const tip: Pair = [-26 * U, -18 * U];
  const shaft = trembling(k, curvePoints([-300 * s, -250 * s], [-300 * s, -40 * s], tip, 29), 4, 6);
  handStroke(k, shaft, { width: 15, delay: 60, dur: 420, pieces: 16, seed: 4 });
  const direction = Math.atan2(tip[1] - shaft[25]![1], tip[0] - shaft[25]![0]);
  const barbEnd = (turn: number): Pair => {
    const [dx, dy] = turned([62 * U, 0], direction + turn);
    return [tip[0] - dx, tip[1] - dy];
  };
  handStroke(k, between(barbEnd(-0.62), tip, 8), { width: 15, delay: 500, dur: 110, pieces: 3, seed: 7 });
  handStroke(k, between(tip, barbEnd(0.55), 8), { width: 15, delay: 590, dur: 110, pieces: 3, seed: 8 });
  k.entered(720);
}

export function boxMark(k: MotionKit): void {
  const { U } = k;
  const half = Math.min(500 * U, roomOf(k) - 40 * U) / 2;
  /** Returns a point this many units away from the corner on that side. */
  const near = (sideX: number, sideY: number, dx: number, dy: number): Pair => [
    sideX * half + dx * U,
    sideY * 0.46 * half + dy * U,
  ];
  const sides = [
    [near(-1, -1, -14, 4), near(1, -1, 10, -6)],
    [near(1, -1, 2, -16), near(1, 1, -4, 10)],
    [near(1, 1, 12, 2), near(-1, 1, -8, 6)],
    [near(-1, 1, 2, 14), near(-1, -1, -2, -12)],
  ] as const;
  for (const [i, [start, end]] of sides.entries()) {
    const points = trembling(k, between(start, end, 16), 3 * i, 3 * i + 1);
    handStroke(k, points, { width: 13, delay: 60 + 170 * i, dur: 170, pieces: 6, seed: 2 * i });
  }
}

/** Returns a full ring in its own box. */
const fullRing = (k: MotionKit, R: number, t: number) => k.arc(R, R, t, 0, 359.9);

/** Returns the handle for a lens of diameter D with its centre at 0, 0. */
function handlePath(D: number): string {
  const at = (along: number, across: number) => {
    const [x, y] = turned([along * D, across * D], Math.PI / 4);
    return whole`${0.34 * D + x} ${0.34 * D + y}`;
  };
  return `m ${at(0, -0.08)} l ${at(0.54, -0.08)} b ${at(0.62, -0.08)} ${at(0.62, 0.08)} ${at(0.54, 0.08)} l ${at(0, 0.08)}`;
}

export function magnifier(k: MotionKit): void {
  const { U, X, Y } = k;
  const [D, accent] = [Math.min(280 * U, 0.5 * roomOf(k)), dataLook(k).series[0]!];
  const tilts = every(
    k,
    1800,
    700,
    6,
    (t) => `\\t(${t},${t + 900},\\frz-4)\\t(${t + 900},${t + 1800},\\frz0)`,
  );
  const hover = whole`\\org(${X},${Y})${tilts}`;
  const handle = handlePath(D);
  k.shape(X + 6 * U, Y + 10 * U, handle, {
    color: BLACK,
    tags: blur(8 * U) + appear(k, 120, 200, { fill: '70' }) + hover,
  });
  k.shape(X, Y, handle, { color: accent, tags: stroke(k, INK, 4 * U) + appear(k, 120, 200) + hover });

  const tags = popIn(k, 0, { from: 40, over: 110, dur: 420 }) + hover;
  const rim = fullRing(k, D / 2, 20 * U);
  k.shape(X, Y, k.disc(D), { an: 5, color: WHITE, alpha: 'D8', tags });
  k.shape(X + 6 * U, Y + 10 * U, rim, { an: 5, color: BLACK, alpha: '70', tags: blur(8 * U) + tags });
  k.shape(X, Y, rim, { an: 5, color: themeId(k) === 'white' ? INK : WHITE, tags });
  k.shape(X, Y, fullRing(k, D / 2 - 20 * U, 5 * U), { an: 5, color: accent, tags });
  const glint = k.arc(0.34 * D, 0.34 * D, 10 * U, 290, 350);
  k.shape(X - 0.12 * D, Y - 0.12 * D, glint, {
    an: 5,
    color: WHITE,
    alpha: '40',
    tags: appear(k, 300, 200, { fill: '40' }) + hover,
  });
}

/** Animates a rubber stamp. `part` names the alpha that rises. */
export function stampIn(
  k: MotionKit,
  delay = 0,
  part: 'alpha' | '1a' | '3a' = 'alpha',
  alpha = '00',
): string {
  const lands = scaleKeys(k, delay, 230, [
    [170, 92, 0.7],
    [120, 103],
    [130, 100],
  ]);
  return `\\${part}&HFF&\\t(${delay},${delay + 120},\\${part}&H${alpha}&)${lands}`;
}

/** Draws the ring of ink that spreads from a stamp at the layer's position. */
export function stampRipple(k: MotionKit, path: string, color: string): void {
  const spreads = `${blur(3 * k.U)}\\3a&H60&${scale(100)}\\t(170,590,0.6,${scale(135)}\\3a&HFF&)`;
  k.shape(k.X, k.Y, path, hollow(k, color, 4 * k.U, spreads));
}

/** Returns the grain for a box around the layer's position. */
export const stampGrain = (k: MotionKit, w: number, h: number, count: number, seed: number) =>
  inkGrain(k, k.X - w / 2, k.Y - h / 2, w, h, { count, seed });

export function stampO(k: MotionKit): void {
  const { U, X, Y } = k;
  const [D, color] = [Math.min(320 * U, 0.6 * roomOf(k)), '#ff3b30'];
  const grain = stampGrain(k, D + 20 * U, D + 20 * U, 80, 11);
  stampRipple(k, k.disc(D), color);
  k.shape(X, Y, fullRing(k, D / 2, 0.13 * D), { an: 5, color, tags: `\\frz-10${grain}${stampIn(k)}` });
  k.shape(X, Y, fullRing(k, 0.33 * D, 0.025 * D), {
    an: 5,
    color,
    alpha: '30',
    tags: grain + stampIn(k, 0, '1a', '30'),
  });
}

function crossPath(D: number): string {
  const [end, t] = [D / 2, 0.2 * D];
  const bar: Pair[] = [
    [-end, -t / 2],
    [end, -0.42 * t],
    [end + 0.1 * t, 0],
    [end, 0.42 * t],
    [-end, t / 2],
    [-end - 0.1 * t, 0],
  ];
  return [1, -1].map((side) => polygon(bar.map((corner) => turned(corner, (side * Math.PI) / 4)))).join(' ');
}

export function stampX(k: MotionKit): void {
  const { U, X, Y } = k;
  const [D, color] = [Math.min(250 * U, 0.46 * roomOf(k)), '#2f6bff'];
  const [F, cross, grain] = [1.22 * D, crossPath(D), stampGrain(k, D + 40 * U, D + 40 * U, 80, 17)];
  const pressed = (lands: string) =>
    `\\frz-8${grain}${lands}\\t(900,980,${scale(97)})\\t(980,1100,${scale(100)})`;
  const frame = k.rrect(F, F, 0.16 * F);
  stampRipple(k, frame, color);
  k.shape(X, Y, frame, hollow(k, color, 9 * U, pressed(stampIn(k, 0, '3a', '20'))));
  k.shape(
    X,
    Y,
    k.rrect(0.9 * F, 0.9 * F, 0.12 * F),
    hollow(k, color, 3 * U, pressed(stampIn(k, 0, '3a', '40'))),
  );
  k.shape(X + 7 * U, Y + 5 * U, cross, { an: 5, color, tags: pressed(stampIn(k, 40, 'alpha', 'B8')) });
  // The ink is transparent, so that what it marks can still be read.
  k.shape(X, Y, cross, { an: 5, color, tags: pressed(stampIn(k, 0, 'alpha', '50')) });
}
