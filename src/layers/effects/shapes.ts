/** Shapes of effects, as paths of subtitle drawings. They are centred on (0, 0) unless a place is given. */
import { roundTo } from '#shared/numbers.ts';
import type { Random } from './seeded-random.ts';

export type XY = readonly [x: number, y: number];

/** Length of the Bézier handles that approximate a quarter circle. */
const K = 0.5523;
export const TURN = 2 * Math.PI;

/** Makes one item for each index. */
export const times = <Item>(count: number, make: (index: number) => Item): Item[] =>
  Array.from({ length: count }, (_, index) => make(index));

/** A template tag that rounds its numbers to integers. */
export function whole(parts: TemplateStringsArray, ...values: number[]): string {
  return parts.reduce((text, part, index) => `${text}${roundTo(values[index - 1]!)}${part}`);
}

export const along = (angle: number, distance: number, [x, y]: XY = [0, 0]): XY => [
  x + Math.cos(angle) * distance,
  y + Math.sin(angle) * distance,
];

const pointText = ([x, y]: XY) => whole`${x} ${y}`;

/** Writes a separate command for each side. */
export const polygon = (...corners: XY[]) => `m ${corners.map(pointText).join(' l ')}`;

/** Writes one command for all sides. */
export const outline = ([first, ...others]: XY[]) =>
  `m ${pointText(first!)} l ${others.map(pointText).join(' ')}`;

export const boxAt = (x: number, y: number, w: number, h: number) =>
  polygon([x, y], [x + w, y], [x + w, y + h], [x, y + h]);

export const rect = (w: number, h: number) => boxAt(-w / 2, -h / 2, w, h);

/** A thin triangle on a ray from `centre`: its base crosses the ray at one distance, and its tip is at another. */
export function wedge(angle: number, base: number, half: number, tip: number, centre?: XY): string {
  const [x, y] = along(angle, base, centre);
  const [px, py] = [-Math.sin(angle) * half, Math.cos(angle) * half];
  return polygon([x + px, y + py], [x - px, y - py], along(angle, tip, centre));
}

/** `winding` -1 reverses the direction, which cuts a hole into the previous shape. */
function oval(cx: number, cy: number, rx: number, ry: number, winding: 1 | -1): string {
  const [left, right, near, far] = [cx - rx, cx + rx, cy + winding * ry, cy - winding * ry];
  const [kx, ky] = [rx * K, winding * ry * K];
  return [
    whole`m ${right} ${cy}`,
    whole`b ${right} ${cy + ky} ${cx + kx} ${near} ${cx} ${near}`,
    whole`b ${cx - kx} ${near} ${left} ${cy + ky} ${left} ${cy}`,
    whole`b ${left} ${cy - ky} ${cx - kx} ${far} ${cx} ${far}`,
    whole`b ${cx + kx} ${far} ${right} ${cy - ky} ${right} ${cy}`,
  ].join(' ');
}

export const ellipse = (rx: number, ry: number) => oval(0, 0, rx, ry, 1);
export const ellipseReverse = (cx: number, cy: number, rx: number, ry: number) => oval(cx, cy, rx, ry, -1);
export const circle = (radius: number) => ellipse(radius, radius);
export const disc = (size: number) => circle(size / 2);

export function ring(radius: number, width: number): string {
  const inner = Math.max(1, radius - width);
  return `${circle(radius)} ${ellipseReverse(0, 0, inner, inner)}`;
}

/** A shape whose coordinates are multiples of half its size. */
const figure =
  (...paths: string[]) =>
  (size: number) =>
    paths.join(' ').replace(/-?[\d.]+/g, (factor) => whole`${(size / 2) * Number(factor)}`);

export const heart = figure(
  'm 0 0.9 b -1.1 0.1 -1.05 -0.95 -0.35 -0.9 b -0.1 -0.88 0 -0.6 0 -0.45',
  'b 0 -0.6 0.1 -0.88 0.35 -0.9 b 1.05 -0.95 1.1 0.1 0 0.9',
);
export const sparkle = figure(
  'm 0 -1 l 0.22 -0.22 l 1 0 l 0.22 0.22 l 0 1 l -0.22 0.22 l -1 0 l -0.22 -0.22',
);
export const petal = figure('m 0 -1 b 0.9 -0.5 0.7 0.7 0 1 b -0.7 0.7 -0.9 -0.5 0 -1');
export const leaf = figure(
  'm 0 -1 b 0.8 -0.4 0.6 0.5 0 1 b -0.6 0.5 -0.8 -0.4 0 -1',
  'm -0.06 0.9 l 0.06 0.9 l 0.06 1.25 l -0.06 1.25',
);
export const note = figure(
  'm -0.5 0.55 b -0.5 0.3 -0.05 0.25 0.05 0.45 b 0.1 0.75 -0.5 0.85 -0.5 0.55',
  'm 0.02 0.5 l 0.14 0.5 l 0.14 -1 l 0.02 -1',
  'm 0.14 -1 b 0.6 -0.7 0.7 -0.35 0.45 -0.1 b 0.55 -0.45 0.35 -0.65 0.14 -0.7',
);
export const drop = figure(
  'm 0 -1 b 0.2 -0.4 0.7 0.1 0.7 0.45 b 0.7 0.85 -0.7 0.85 -0.7 0.45 b -0.7 0.1 -0.2 -0.4 0 -1',
);
export const feather = figure(
  'm 0 -1 b 0.38 -0.5 0.3 0.6 0 0.8 b -0.3 0.6 -0.38 -0.5 0 -1',
  'm -0.03 0.7 l 0.03 0.7 l 0.03 1.15 l -0.03 1.15',
);
const knotAndString = figure(
  'm -0.12 1.12 l 0.12 1.12 l 0 0.95',
  'm -0.02 1.12 l 0.02 1.12 l 0.02 2.2 l -0.02 2.2',
);
export const balloon = (size: number) => `${ellipse(0.8 * (size / 2), size / 2)} ${knotAndString(size)}`;

export function star(size: number, points = 5, inner = 0.45): string {
  const corners = 2 * points;
  return outline(
    times(corners, (i) => along((i / corners) * TURN - Math.PI / 2, (size / 2) * (i % 2 ? inner : 1))),
  );
}

/** A thick letter Z. */
export function zee(size: number, thickness = 0.28): string {
  const s = size / 2;
  const t = thickness * s;
  const half: XY[] = [
    [-s, -s],
    [s, -s],
    [s, -s + t],
    [-s + 1.6 * t, s - t],
    [s, s - t],
  ];
  return polygon(...half, ...half.map(([x, y]): XY => [-x, -y]));
}

/** The four curved lines that mean anger in comics. */
export function anger(size: number, thickness = 0.24): string {
  const s = size / 2;
  const near = 0.18 * s;
  const far = near + thickness * s;
  const vein = (x: number, y: number) =>
    whole`m ${x * near} ${y * s} b ${x * near} ${y * near} ${x * near} ${y * near} ${x * s} ${y * near} ` +
    whole`l ${x * s} ${y * far} b ${x * far} ${y * far} ${x * far} ${y * far} ${x * far} ${y * s}`;
  return [vein(1, 1), vein(-1, 1), vein(1, -1), vein(-1, -1)].join(' ');
}

export function butterfly(size: number): string {
  const s = size / 2;
  const wing = (x: number, y: number) =>
    whole`m 0 0 b ${0.2 * x} ${1.4 * y} ${1.6 * x} ${1.2 * y} ${1.2 * x} ${0.2 * y} ` +
    whole`b ${x} ${-0.2 * y} ${0.3 * x} ${-0.1 * y} 0 0`;
  const wings = (x: number, y: number) => `${wing(x, y)} ${wing(-x, y)}`;
  return `${wings(0.9 * s, -0.8 * s)} ${wings(0.6 * s, 0.6 * s)} ${rect(0.12 * s, 1.1 * s)}`;
}

/** An irregular splash of paint. */
export const blob = (size: number, random: Random) =>
  outline(times(12, (i) => along((i / 12) * TURN, (size / 2) * (0.7 + 0.45 * random()))));

/** A band along the inside of the frame's edge that extends equally far outside. */
export function frameBand(W: number, H: number, inset: number, [ox, oy]: XY = [0, 0]): string {
  const [left, top, right, bottom] = [ox + inset, oy + inset, ox + W - inset, oy + H - inset];
  const hole = polygon([left, top], [left, bottom], [right, bottom], [right, top]);
  return `${boxAt(ox - inset, oy - inset, W + 2 * inset, H + 2 * inset)} ${hole}`;
}

/** A jagged lightning bolt, twice as wide as `width`. */
export function bolt([x0, y0]: XY, [x1, y1]: XY, width: number, random: Random): string {
  const steps = 7;
  const [dx, dy] = [x1 - x0, y1 - y0];
  const length = Math.hypot(dx, dy) || 1;
  const [nx, ny] = [-dy / length, dx / length];
  const middle = times(steps + 1, (step): XY => {
    const jag = step % steps === 0 ? 0 : (random() - 0.5) * length * 0.18;
    return [x0 + (step / steps) * dx + jag * nx, y0 + (step / steps) * dy + jag * ny];
  });
  const edge = (side: number) => middle.map(([x, y]): XY => [x + side * nx * width, y + side * ny * width]);
  return outline([...edge(1), ...edge(-1).reverse()]);
}
