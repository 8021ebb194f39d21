/** Parts that several templates of the scene drawer use. Sizes called `base` are in units. */

import type { EventTimes, MotionKit, ShapeOptions } from '../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  blur,
  breathe,
  type CardOptions,
  card,
  clipRect,
  FONTS,
  glideAt,
  INFO_FONTS,
  type InfoTextOptions,
  infoFit,
  infoText,
  infoWidth,
  infoWrap,
  keysEnd,
  leave,
  moveTag,
  onColor,
  roomOf,
  SPRING,
  scaleKeys,
  sceneLook,
  segPath,
  switchAt,
  themeId,
  whole,
} from '../style/index.ts';

export const FONT_OF = { ...INFO_FONTS, big: FONTS.big, serif: FONTS.serif };
type FontRole = keyof typeof FONT_OF;

export interface Lettering {
  font?: FontRole;
  /** Letter spacing as a share of the font size. */
  track?: number;
}

export const SERIF: Lettering = { font: 'serif' };
export const HAND: Lettering = { font: 'hand' };
export const HEADING: Lettering = { font: 'title', track: -0.02 };

export function widthIn(text: string, px: number, { font = 'title', track = 0 }: Lettering = {}): number {
  return infoWidth(text, px, track, FONT_OF[font]);
}

export const widestOf = (rows: readonly string[], px: number, type?: Lettering) =>
  Math.max(0, ...rows.map((row) => widthIn(row, px, type)));

const lettering = ({ font = 'title', track = 0 }: Lettering = {}) => ({ font: FONT_OF[font], track });

export const fitPx = (k: MotionKit, text: string, base: number, maxW: number, type?: Lettering) =>
  infoFit(k, text, base, maxW, lettering(type));

export const wrapPx = (
  k: MotionKit,
  text: string,
  base: number,
  maxW: number,
  maxRows: number,
  type?: Lettering,
) => infoWrap(k, text, base, maxW, maxRows, lettering(type));

/** Returns the font size at which every text fits into one row. */
export const fitAll = (
  k: MotionKit,
  texts: readonly string[],
  base: number,
  maxW: number,
  type?: Lettering,
) => Math.min(base * k.U, ...texts.map((text) => fitPx(k, text, base, maxW, type)));

/** Returns the font size at which every text fits its rows, and the line breaks at that size. */
export function wrapAll(
  k: MotionKit,
  texts: readonly string[],
  base: number,
  maxW: number,
  maxRows: number,
  type?: Lettering,
) {
  const px = Math.min(56 * k.U, ...texts.map((text) => wrapPx(k, text, base, maxW, maxRows, type).px));
  return { px, rowsOf: (text: string) => k.wrapRows(text, maxW, (row) => widthIn(row, px, type)) };
}

/** Writes one line that fades in. It is centred unless `an` says otherwise. */
export function say(
  k: MotionKit,
  x: number,
  y: number,
  text: string,
  px: number,
  { font = 'body', an = 5, ...options }: Omit<InfoTextOptions, 'font'> & Lettering = {},
): void {
  infoText(k, x, y, text, px, { ...options, an, fontTag: FONT_OF[font] });
}

/** Returns the middle of row `index` in a block of `count` rows around `y`. */
export const rowCentre = (y: number, index: number, count: number, pitch: number) =>
  y + (index - (count - 1) / 2) * pitch;

/** Returns the width for a drawing that is positioned by its top-left corner. */
export const roomRight = ({ W, X, U }: MotionKit) => W - X - 40 * U;

/** Returns the height for a centred drawing, reduced by `spare` units. */
export const roomTall = ({ H, Y, U }: MotionKit, spare: number) => 2 * Math.min(Y, H - Y) - spare * U;

export function cardW(k: MotionKit, { centered = true, share = 0.82, cap = 900 } = {}): number {
  return Math.max(200 * k.U, Math.min(centered ? roomOf(k) : roomRight(k), k.W * share, cap * k.U));
}

// ---- Tags -------------------------------------------------------------------------------------------------

export const tween = (from: number, to: number, tags: string, accel?: number) =>
  whole`\\t(${from},${to},${accel ? `${accel},` : ''}${tags})`;

export const fillAlpha = (alpha: string) => `\\1a&H${alpha}&`;
export const HIDDEN = fillAlpha('FF');
export const OPAQUE = fillAlpha('00');
export const tilt = (degrees: number) => `\\frz${degrees}`;
export const origin = (x: number, y: number) => whole`\\org(${x},${y})`;
export const vanish = (from: number, to: number) => tween(from, to, HIDDEN);

/** Changes to the tags `there` within `out` ms, and then to `back` within `home` ms. */
export const thereAndBack = (at: number, out: number, there: string, home: number, back: string) =>
  tween(at, at + out, there) + tween(at + out, at + out + home, back);

/** Grows in width or height from nothing. */
export function stretch(
  k: MotionKit,
  from: number,
  to: number,
  accel?: number,
  axis: 'x' | 'y' = 'x',
): string {
  k.entered(to);
  return `\\fsc${axis}0${tween(from, to, `\\fsc${axis}100`, accel)}`;
}

/** Grows from nothing to `peak` percent within `up` ms, and then to the normal size within `down` ms. */
export const grow = (k: MotionKit, at: number, peak: number, up = 180, down = 140, start = 0) =>
  scaleKeys(k, at, start, [
    [up, peak, 0.6],
    [down, 100],
  ]);

export function springIn(k: MotionKit, delay = 0, { amount = 2, period = 1500 } = {}): string {
  return (
    scaleKeys(k, delay, 0, SPRING) + breathe(k, keysEnd(delay, SPRING) + 300, { amount, period }) + leave(k)
  );
}

/** Moves a text to its place from this many units away. It comes from below unless `dx` is given. */
export function rise(
  k: MotionKit,
  x: number,
  y: number,
  at: number,
  { dx = 0, dy = dx ? 0 : 22, dur = 300 }: { dx?: number; dy?: number; dur?: number } = {},
): string {
  k.entered(at + dur);
  return moveTag([x + dx * k.U, y + dy * k.U, x, y, at, at + dur]);
}

// ---- Shapes -----------------------------------------------------------------------------------------------

export function centred(
  k: MotionKit,
  cx: number,
  cy: number,
  path: string,
  color: string,
  tags: string,
): void {
  k.shape(cx, cy, path, { an: 5, color, tags });
}

/** Returns a complete ring in a square of twice its radius. */
export const ring = (k: MotionKit, radius: number, thickness: number) =>
  k.arc(radius, radius, thickness, 0, 359.9);

export function fullFrame(k: MotionKit, look: ShapeOptions): void {
  k.shape(0, 0, k.rrect(k.W, k.H, 0), look);
}

/** Draws two bars, one on each side of the frame's middle and `clear` away from it. */
export function flank(
  k: MotionKit,
  y: number,
  clear: number,
  w: number,
  h: number,
  look: ShapeOptions,
): void {
  for (const x of [k.W / 2 - clear - w, k.W / 2 + clear]) k.shape(x, y - h / 2, k.rrect(w, h, 0), look);
}

export function crossPath(s: number, t = 0.2): string {
  const [near, far] = [0.14 * s, 0.86 * s];
  return `${segPath(near, near, far, far, s * t)} ${segPath(near, far, far, near, s * t)}`;
}

export function iconBadge(
  k: MotionKit,
  cx: number,
  cy: number,
  d: number,
  kind: 'x' | 'check',
  color: string,
  { delay = 0, tags = '' } = {},
): void {
  const motion = grow(k, delay, 118) + tags;
  const mark = kind === 'x' ? crossPath(0.56 * d) : k.checkMark(0.56 * d);
  centred(
    k,
    cx,
    cy + 0.06 * d,
    k.disc(d),
    BLACK,
    blur(0.12 * d) + appear(k, delay, 160, { fill: '90' }) + motion,
  );
  centred(k, cx, cy, k.disc(d), color, appear(k, delay) + motion);
  centred(k, cx, cy, mark, onColor(color), appear(k, delay + 60) + motion);
}

/** Dark background of both countdowns. */
export const DIAL = '#0d0f14';

/** Draws a ring that fills clockwise during one count. */
export function sweep(
  k: MotionKit,
  cx: number,
  cy: number,
  R: number,
  { thickness, segments, dur, span }: { thickness: number; segments: number; dur: number; span: EventTimes },
): void {
  const step = 360 / segments;
  for (let j = 0; j < segments; j += 1) {
    const tags = HIDDEN + switchAt(Math.round((j * dur) / segments), OPAQUE);
    k.shape(cx - R, cy - R, k.arc(R, R, thickness, step * j, step * (j + 1) + 1), {
      color: sceneLook(k).hot,
      tags,
      ...span,
    });
  }
}

// ---- Panels -----------------------------------------------------------------------------------------------

interface PanelOptions extends Pick<CardOptions, 'look' | 'radius' | 'delay'> {
  /** Direction from which it glides in, in units. It comes from below unless `dx` is given. */
  dx?: number;
  dy?: number;
}

/** Draws a card that glides in. Its content uses `glide`, or `move(offset)` for an event that starts later. */
export function panel(
  k: MotionKit,
  left: number,
  top: number,
  w: number,
  h: number,
  options: PanelOptions = {},
) {
  const { dx = 0, dy = dx ? 0 : 40, delay = 0, look = sceneLook(k), radius } = options;
  const [cx, cy] = [left + w / 2, top + h / 2];
  const move = (offset: number) =>
    glideAt(k, { dx: dx * k.U, dy: dy * k.U, delay, dur: 480, at: [cx, cy] }, offset);
  const glide = move(0);
  const { path } = card(k, left, top, w, h, { look, delay, radius, tags: glide });
  return { left, top, w, h, right: left + w, cx, cy, move, glide, look, path };
}
export type Panel = ReturnType<typeof panel>;

/** Returns the left edge of each of these columns, which stand side by side around the middle. */
export const columnEdges = (k: MotionKit, count: number, w: number, gap: number): number[] =>
  Array.from({ length: count }, (_, at) => k.X - (count * (w + gap) - gap) / 2 + at * (w + gap));

/** Returns the colour, or another one when the panel has the same colour, as in the yellow theme. */
export function onPanel(k: MotionKit, color: string): string {
  const look = sceneLook(k);
  return color === look.panel ? look.text : color;
}

export const centredPanel = (k: MotionKit, w: number, h: number, options?: PanelOptions) =>
  panel(k, k.X - w / 2, k.Y - h / 2, w, h, options);

/** Draws the top of a panel, `h` high, in another colour. */
export function panelTop(
  k: MotionKit,
  { left, top, right, path, glide }: Panel,
  h: number,
  color: string,
  shown: string,
): void {
  k.shape(left, top, path, { color, tags: clipRect(left - 2, top - 2, right + 2, top + h) + shown + glide });
}

export function hairline(
  k: MotionKit,
  { look, glide }: Panel,
  x: number,
  y: number,
  w: number,
  delay: number,
): void {
  const t = Math.max(1, 2 * k.U);
  const tags = stretch(k, delay, delay + 420, 0.45) + appear(k, delay, 120, { fill: 'C8' }) + glide;
  k.shape(x, y - t / 2, k.rrect(w, t, 0), { color: look.hair, tags });
}

/** Returns the colour of pens and stamps. Two themes have their own. */
export function penColor(k: MotionKit, onInk: string, onWhite: string): string {
  const theme = themeId(k);
  if (theme === 'ink') return onInk;
  return theme === 'white' ? onWhite : sceneLook(k).hot;
}
