/** Functions that all painters use: writing rows, their entrances, and a few tags and paths. */

import type { SetKind } from '../catalogue.ts';
import type { MotionKit, Move } from '../kit/motion-kit.ts';
import {
  appear,
  emit,
  every,
  INK,
  type Pair,
  type Parts,
  rectPath,
  SPRING,
  type Specks,
  scaleKeys,
  speckle,
  switchAt,
  times,
  tracking,
  WHITE,
  whole,
} from '../style/index.ts';
import type { Lettering } from './fitting.ts';
import type { SetBox, SetRow } from './layout.ts';
import type { SetRole } from './looks.ts';

/**
 * Draws all four kinds of one theme around the rows that were laid out. `key` is its colour in the layer's colour
 * theme.
 */
export type Painter<Key = string> = (k: MotionKit, kind: SetKind, box: SetBox, key: Key) => void;

/** Draws a row that appears at `d` ms. */
export type RowWriter = (row: SetRow, d: number) => void;

/** The rows appear `step` ms apart. A role without a writer is drawn elsewhere and doesn't delay the next row. */
export function writeRows(
  box: SetBox,
  first: number,
  step: number,
  writers: Partial<Record<SetRole, RowWriter>>,
): void {
  for (const [turn, row] of box.rows.filter(({ role }) => writers[role]).entries()) {
    writers[row.role]?.(row, first + step * turn);
  }
}

const BARE = '\\bord0\\shad0';

/** Writes a row by its top, at its own position unless another one is given. */
export function put(
  k: MotionKit,
  row: SetRow,
  color: string,
  tags = '',
  { x = row.x, y = row.y, text = row.text as Parts, an = row.left ? 7 : 8 } = {},
): void {
  const spacing = row.track === 0 ? '' : tracking(row.px, row.track);
  emit(k, x, y, text, row.px, { an, color, tags: row.font + spacing + BARE + tags });
}

/** Writes a row around a point, such as the centre of its chip. */
export const putCentred = (k: MotionKit, row: SetRow, x: number, y: number, color: string, tags: string) =>
  put(k, row, color, tags, { x, y, an: 5 });

/** Writes a decorative text, centred unless `an` says otherwise. `spacing` is in units. */
export function inscribe(
  k: MotionKit,
  x: number,
  y: number,
  { text, px, font, spacing = 0 }: Omit<Lettering, 'track'> & { spacing?: number },
  color: string,
  tags: string,
  an = 5,
): void {
  emit(k, x, y, text, px, {
    an,
    color,
    tags: font + (spacing ? whole`\\fsp${spacing * k.U}` : '') + BARE + tags,
  });
}

/** Returns a function that writes rows which move up by `dy` units. */
export function rise(k: MotionKit, color: string, dy = 26, tags = ''): RowWriter {
  return (row, d) => put(k, row, color, tags + k.slideFrom(row.x, row.y, 0, dy * k.U, d) + appear(k, d, 240));
}

/** Returns a function that writes rows which move sideways by `dx` units. */
export function slideIn(k: MotionKit, color: string, dx: number): RowWriter {
  return (row, d) => put(k, row, color, k.slideFrom(row.x, row.y, dx * k.U, 0, d) + appear(k, d, 220));
}

/** Flickers like a film projector and settles at `alpha`. */
export function flickerIn(k: MotionKit, delay: number, alpha = '00'): string {
  k.entered(delay + 300);
  const to = (from: number, end: number, level: string) =>
    `\\t(${delay + from},${delay + end},\\alpha&H${level}&)`;
  return `\\alpha&HFF&${to(0, 60, alpha)}${to(60, 120, 'B0')}${to(120, 180, alpha)}${to(220, 260, '80')}${to(260, 300, alpha)}`;
}

export const spring = (k: MotionKit, delay: number) => scaleKeys(k, delay, 0, SPRING);

/** Returns a function for shapes that move by dx, dy units to their places in the first `ms` of the motion. */
export function arriving(k: MotionKit, dx: number, dy: number, ms: number) {
  k.entered(ms);
  return (x: number, y: number, path: string, color: string, tags: string) => {
    const move: Move = [x + dx * k.U, y + dy * k.U, x, y, 0, ms];
    k.shape(x, y, path, { color, tags, move });
  };
}

/** Returns the key colour for a mark on a black chip, or white when it is black itself. */
export const onBlack = (key: string) => (key === INK ? WHITE : key);

/** Returns the left edge that a row's text has with this width. */
export const leftOf = (row: SetRow, width = row.w) => (row.left ? row.x : row.x - width / 2);

/** Returns "01" for the first item. */
export const twoDigits = ({ index }: SetRow) => String(index + 1).padStart(2, '0');

/** Splits a text at its first space. Returns null for a single word. */
export function splitAtBlank(text: string): [string, string] | null {
  const at = text.indexOf(' ');
  return at > 0 ? [text.slice(0, at), text.slice(at + 1)] : null;
}

/** Returns the thickness of a line: this many units, but at least one pixel. */
export const hair = (k: MotionKit, units = 2) => Math.max(1, units * k.U);

export const bar = (w: number, h: number) => rectPath(0, 0, w, h);

/** Returns one path with horizontal lines at these heights. They end `inset` before both sides of `w`. */
export const ruling = (heights: readonly number[], w: number, inset: number, thickness: number) =>
  heights.map((y) => rectPath(inset, y, w - inset, y + thickness)).join(' ');

/** Returns a hand-drawn circle: `steps` + 1 points from the angle `start` over `sweep`, in radians. */
export function loopAround(
  [x, y]: Pair,
  [rx, ry]: Pair,
  steps: number,
  start: number,
  sweep: number,
): Pair[] {
  return times(steps + 1, (step) => {
    const angle = start + (step / steps) * sweep;
    return [x + Math.cos(angle) * rx, y + Math.sin(angle) * ry];
  });
}

/** Turns counter-clockwise by `degrees` around a point. */
export const turn = (x: number, y: number, degrees: number) => whole`\\org(${x},${y})\\frz${degrees}`;

/** Limits a drawing to a path that is positioned at x, y. */
export const clipTo = (k: MotionKit, path: string, x: number, y: number) =>
  `\\clip(${k.shiftPath(path, x, y)})`;

/** Gives the fill `alpha` for `length` ms, and then `rest`. */
export const flash = (at: number, length: number, alpha: string, rest = 'FF') =>
  switchAt(at, `\\1a&H${alpha}&`) + switchAt(at + length, `\\1a&H${rest}&`);

interface Dust extends Omit<Specks, 'seed'> {
  /** One random seed for each layer. */
  seeds: readonly number[];
  color: string;
  alpha: string;
  clip: string;
  start: number;
}

/** Draws layers of film dust over a rectangle, which flash in turn. */
export function dust(k: MotionKit, x: number, y: number, w: number, h: number, options: Dust): void {
  const { seeds, count, size, color, alpha, clip, start } = options;
  for (const [layer, seed] of seeds.entries()) {
    const flashes = every(k, 240, start, 18, (at) => flash(at + 80 * layer, 80, alpha));
    k.shape(x, y, speckle(0, 0, w, h, { count, seed, size }), { color, alpha: 'FF', tags: clip + flashes });
  }
}
