/** Draws the card of a chart and everything on it. All its content glides in and out with the card. */

import type { MotionKit, ShapeOptions } from '../kit/motion-kit.ts';
import {
  appear,
  type CountOptions,
  card,
  countUp,
  cutToWidth,
  DATA,
  dataLook,
  glideAt,
  gradBar,
  INFO,
  type InfoTextOptions,
  infoFit,
  infoText,
  infoWidth,
  type Pair,
  ROW_PITCH,
  roomOf,
} from '../style/index.ts';
import { grow, popIn } from './pieces.ts';
import { numberWidth, TRACKED } from './sizes.ts';

/** Returns a card's width, its margin, and the space between the margins. */
export function panelWidth(k: MotionKit, centred = true) {
  const room = centred ? roomOf(k) : k.W - k.X - 40 * k.U;
  const w = Math.max(160 * k.U, Math.min(room, DATA.share * k.W));
  const pad = DATA.pad * k.U;
  return { w, pad, inner: w - 2 * pad, centred };
}
type PanelWidth = ReturnType<typeof panelWidth>;

export function panel(k: MotionKit, { w, centred }: Pick<PanelWidth, 'w' | 'centred'>, h: number) {
  const [left, top] = centred ? [k.X - w / 2, k.Y - h / 2] : [k.X, k.Y];
  const [cx, cy, pad, look] = [left + w / 2, top + h / 2, DATA.pad * k.U, dataLook(k)];
  /** Returns the card's movement for an event that starts this many ms into the layer. */
  const move = (offset = 0) => glideAt(k, { dy: 40 * k.U, dur: 480, at: [cx, cy] }, offset);
  const { path } = card(k, left, top, w, h, { look, tags: move() });
  const [right, bottom, accent] = [left + w, top + h, look.series[0]!];
  // `x0` and `x1` are the inner edges of the margins.
  return {
    left,
    top,
    right,
    bottom,
    w,
    h,
    cx,
    cy,
    pad,
    x0: left + pad,
    x1: right - pad,
    look,
    accent,
    path,
    move,
  };
}
export type Panel = ReturnType<typeof panel>;

export function put(k: MotionKit, p: Panel, x: number, y: number, path: string, look: ShapeOptions): void {
  k.shape(x, y, path, { ...look, tags: (look.tags ?? '') + p.move() });
}

/** Returns the options of a shape that fades in to its alpha. */
export const fading = (k: MotionKit, color: string, alpha: string, delay = 200, dur = 200) => ({
  color,
  alpha,
  tags: appear(k, delay, dur, { fill: alpha }),
});

/** Draws a disc that pops in around a point. */
export function dot(
  k: MotionKit,
  p: Panel,
  [x, y]: Pair,
  d: number,
  color: string,
  delay: number,
  pop?: Parameters<typeof popIn>[2],
): void {
  put(k, p, x, y, k.disc(d), { an: 5, color, tags: popIn(k, delay, pop) });
}

/** Texts have a smallest size. One that is still wider than its `room` is cut. */
interface Room {
  room?: number;
}

export const cutText = (text: string, px: number, room: number, track = 0) =>
  cutToWidth(text, room, (part) => infoWidth(part, px, track));

/** Options of a text in the style of a title. */
export const TITLE = { font: 'title', track: INFO.titleTrack } as const;

export function say(
  k: MotionKit,
  p: Panel,
  x: number,
  y: number,
  text: string,
  px: number,
  options: InfoTextOptions & Room,
): void {
  const { color = p.look.text, room = Infinity, tags = '' } = options;
  const shown = cutText(text, px, room, options.track);
  infoText(k, x, y, shown, px, { ...options, color, fade: 180, tags: tags + p.move() });
}

/** Writes the rows of a label below `y`, above it or around it, depending on its alignment. */
export function sayRows(
  k: MotionKit,
  p: Panel,
  x: number,
  y: number,
  rows: readonly string[],
  px: number,
  options: InfoTextOptions & { an: number },
): void {
  const above = (3 - Math.ceil(options.an / 3)) / 2;
  for (const [index, row] of rows.entries())
    say(k, p, x, y + (index - above * (rows.length - 1)) * ROW_PITCH * px, row, px, options);
}

export function count(
  k: MotionKit,
  p: Panel,
  x: number,
  y: number,
  text: string,
  px: number,
  options: CountOptions & Room,
) {
  const { color = p.look.text, room = Infinity, unitScale } = options;
  const shown = cutToWidth(text, room, (part) => numberWidth(part, px, unitScale));
  return countUp(k, x, y, shown, px, { ...options, color, move: p.move });
}

/** Draws a card with its title and `below` pixels of space under it. `y0` is where that space begins. */
export function titledPanel(k: MotionKit, size: PanelWidth, title: string, below: number) {
  const px = infoFit(k, title, DATA.title, size.inner, TRACKED);
  const head = 0.86 * size.pad + (title ? 1.3 * px + 22 * k.U : 0);
  const p = panel(k, size, head + below);
  if (title) say(k, p, p.x0, p.top + 0.86 * p.pad, title, px, { ...TITLE, delay: 140, room: size.inner });
  return { ...p, y0: p.top + head, titleEnd: p.x0 + infoWidth(title, px, TITLE.track) };
}

export type TitledPanel = ReturnType<typeof titledPanel>;

/** Draws a thin line that grows from its left end. */
export function gridLine(
  k: MotionKit,
  p: Panel,
  x: number,
  y: number,
  w: number,
  delay: number,
  strong = false,
) {
  const t = Math.max(1, (strong ? 3 : 2) * k.U);
  put(k, p, x, y - t / 2, k.rrect(w, t, 0), {
    color: p.look.grid,
    alpha: strong ? 'B0' : p.look.gridA,
    tags: grow('x', delay, delay + 520, 0.45),
  });
  k.entered(delay + 520);
}

/** Draws a horizontal bar on a pale track as wide as the card's inner width. `share` of it is filled. */
export function track(
  k: MotionKit,
  p: Panel,
  y: number,
  h: number,
  share: number,
  { color, delay, dur }: { color: string; delay: number; dur: number },
): void {
  const { grid, light, lift } = p.look;
  const w = p.x1 - p.x0;
  put(k, p, p.x0, y, k.rrect(w, h, h / 2), fading(k, grid, light ? 'E8' : 'E0', delay - 100));
  const length = Math.max(h, w * share);
  // The left end is round too, because square corners would extend beyond the track.
  const path = k.rrect(length, h, h / 2);
  gradBar(k, p.x0, y, length, h, color, { dir: 'right', path, delay, dur, lift, tags: p.move() });
}

/** Mixes a colour with that of the card. */
export const dim = (k: MotionKit, p: Panel, color: string, amount: number) =>
  k.mixColor(color, p.look.panel, amount);

/** Lengths are in units. */
interface LegendLook {
  swatch: readonly [w: number, h: number, radius: number];
  /** Distance from a swatch's left edge to its name, and from the end of a name to the next swatch. */
  indent: number;
  gap: number;
  size: number;
  /** Letter spacing used to measure the names. */
  track?: number;
  delayOf: (index: number) => number;
  text: InfoTextOptions;
}

/** Draws one row of swatches in the colours of the series, with their names. Empty names are left out. */
export function legend(k: MotionKit, p: Panel, y: number, names: readonly string[], look: LegendLook): void {
  const { U } = k;
  const {
    swatch: [w, h, radius],
    indent,
    gap,
    size,
    track,
    delayOf,
  } = look;
  const named = names.filter(Boolean);
  const room = p.x1 - p.x0 - (named.length * (indent + gap) - gap) * U;
  const px = infoFit(k, named.join(''), size, room);
  const shortening = Math.min(1, room / infoWidth(named.join(''), px));
  let x = p.x0;
  for (const [index, name] of names.entries()) {
    if (!name) continue;
    const [shown, delay] = [cutText(name, px, infoWidth(name, px) * shortening), delayOf(index)];
    const swatch = fading(k, p.look.series[index]!, '00', delay, 160);
    put(k, p, x, y - (h * U) / 2, k.rrect(w * U, h * U, radius * U), swatch);
    say(k, p, x + indent * U, y, shown, px, { ...look.text, an: 4, delay });
    x += (indent + gap) * U + infoWidth(shown, px, track);
  }
}
