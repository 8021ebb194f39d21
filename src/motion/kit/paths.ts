/** Writes and moves drawing paths, which consist of `m`, `l` and `b` commands with whole numbers. */

export type Pair = readonly [x: number, y: number];

/** Length of the control line for a Bézier quarter circle, as a share of its radius. */
export const KAPPA = 0.5523;

/** Tag function for paths and tags: whole`\\pos(${x},${y})` rounds every number and leaves texts unchanged. */
export function whole(parts: TemplateStringsArray, ...values: (number | string)[]): string {
  let text = parts[0]!;
  for (const [index, value] of values.entries()) {
    text += (typeof value === 'number' ? Math.round(value) : value) + parts[index + 1]!;
  }
  return text;
}

/** Calls `make` for 0 to `count` - 1. */
export function times<Item>(count: number, make: (index: number) => Item): Item[] {
  return Array.from({ length: count }, (_, index) => make(index));
}

export const pairText = ([x, y]: Pair) => whole`${x} ${y}`;

/** Returns a closed figure through the points. */
export const polygon = (points: readonly Pair[]) => `m ${points.map(pairText).join(' l ')}`;

/** Returns the rectangle between two corners, clockwise. */
export function rectPath(x0: number, y0: number, x1: number, y1: number): string {
  return whole`m ${x0} ${y0} l ${x1} ${y0} l ${x1} ${y1} l ${x0} ${y1}`;
}

const NUMBERS = /-?\d+(?:\.\d+)?/g;

function mapPath(path: string, mapX: (x: number) => number, mapY: (y: number) => number): string {
  let count = 0;
  return path.replace(NUMBERS, (number) => String(Math.round((count++ % 2 ? mapY : mapX)(Number(number)))));
}

/** Scales an outline that is written in shares of its box. */
export function scalePath(shares: string, w: number, h = w): string {
  return mapPath(
    shares.replace(/\s+/g, ' '),
    (x) => x * w,
    (y) => y * h,
  );
}

export function shiftPath(path: string, dx: number, dy: number): string {
  return mapPath(
    path,
    (x) => x + dx,
    (y) => y + dy,
  );
}

/** A box given by its edges. */
export interface Extent {
  x0: number;
  y0: number;
  x1: number;
  y1: number;
}

/** Returns the box of all points, including control points, or null for a path without points. */
export function pathExtent(path: string): Extent | null {
  const numbers = path.match(NUMBERS);
  if (!numbers) return null;
  const box = { x0: Infinity, y0: Infinity, x1: -Infinity, y1: -Infinity };
  for (let at = 0; at + 1 < numbers.length; at += 2) {
    const x = Number(numbers[at]);
    const y = Number(numbers[at + 1]);
    box.x0 = Math.min(box.x0, x);
    box.x1 = Math.max(box.x1, x);
    box.y0 = Math.min(box.y0, y);
    box.y1 = Math.max(box.y1, y);
  }
  return box;
}

/** Moves a path's box to 0, 0. Also returns the box's former corner. */
export function normalizePath(path: string): { path: string; minX: number; minY: number } {
  const box = pathExtent(path);
  if (!box) return { path, minX: 0, minY: 0 };
  const isNormal = box.x0 === 0 && box.y0 === 0 && !path.includes('.');
  return { path: isNormal ? path : shiftPath(path, -box.x0, -box.y0), minX: box.x0, minY: box.y0 };
}
