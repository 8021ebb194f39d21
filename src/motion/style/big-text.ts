/** Writes the big line of variety shows: as large as the space allows, and built from several copies of the text. */

import { clamp } from '#shared/numbers.ts';
import { textWidth } from '../kit/font-widths.ts';
import { clipRect, type EventTimes, type MotionKit, moveTag } from '../kit/motion-kit.ts';
import { KAPPA, scalePath, times, whole } from '../kit/paths.ts';
import { tearsWord, trackingWidth } from '../kit/texts.ts';
import { appear } from './keyframes.ts';
import { BLACK, FONTS, RATIO } from './looks.ts';
import { blur, drop, emit, type Parts, plain, stroke, tracking } from './text.ts';

const ROW_PITCH = 1.08;

export const trackedWidth = (text: string, px: number, ratio = RATIO.tracking, font = FONTS.big) =>
  textWidth(font, text, px) + trackingWidth(text, px, ratio);

/** Returns the width for a centred drawing that keeps 40 units from the nearer side. */
export const roomOf = ({ W, X, U }: MotionKit) => Math.max(160 * U, 2 * Math.min(X, W - X) - 80 * U);

export interface BigOptions {
  /** Largest font size in units. */
  cap?: number;
  /** Largest width as a share of the frame's width. */
  share?: number;
  maxRows?: number;
  /** Pixels that are kept free for ornaments. */
  side?: number;
  track?: number;
  /** By default Black Han Sans. */
  font?: string;
}

export interface BigFit {
  px: number;
  rows: string[];
  /** Returns the vertical middle of a row. */
  rowY(index: number): number;
  width: number;
  height: number;
}

/** Uses one row, or several when a single row would be small and the text can be broken between words. */
export function big(k: MotionKit, body: string, options: BigOptions = {}): BigFit {
  const { cap = 240, share = 0.8, maxRows = 2, side = 0, track = RATIO.tracking, font } = options;
  const { W, H, U, Y } = k;
  const availW = Math.max(120 * U, Math.min(roomOf(k), W * share) - side);
  const availH = Math.max(80 * U, 2 * Math.min(Y, H - Y) - 80 * U);
  const widthOf = (text: string, px: number) => trackedWidth(text, px, track, font);
  const fitOf = (px: number, rows: string[]): BigFit => ({
    px,
    rows,
    rowY: (index) => Y + (index - (rows.length - 1) / 2) * px * ROW_PITCH,
    width: Math.max(...rows.map((row) => widthOf(row, px))),
    height: rows.length * px * ROW_PITCH,
  });

  const em = Math.max(0.3, widthOf(body, 1));
  const one = Math.max(12 * U, Math.min(cap * U, availW / em, availH / 1.3));
  if (one < 0.6 * cap * U && body.includes(' ')) {
    for (let px = cap * U; px > one; px *= 0.93) {
      const fit = fitOf(
        px,
        k.wrapRows(body, availW, (row) => widthOf(row, px)),
      );
      const isWhole = fit.rows.length <= maxRows && !tearsWord(body, fit.rows);
      if (isWhole && fit.width <= availW && fit.height <= availH) return fit;
    }
  }
  return fitOf(one, [body]);
}

/**
 * The copies that are drawn over each other, from back to front. Lengths are shares of the font size. `RATIO` has the
 * defaults.
 */
export interface TextLook {
  font?: string;
  tracking?: number;
  /** Colour of the letters, and colour and width of their outline. */
  face: string;
  line: string;
  stroke?: number;
  glow?: { color: string; width?: number; blur?: number; alpha?: string };
  /** A blurred black shadow. */
  soft?: { dx?: number; dy?: number; blur?: number; alpha?: string };
  /** `dx` and `dy` are shares of the depth. */
  extrude?: { depth?: number; dx?: number; dy?: number; front: string; back: string };
  /** A sharp coloured shadow. */
  hard?: { color: string; dx?: number; dy?: number };
  /** Colours over the letters, from top to bottom. */
  bands?: readonly string[];
  /** Light on the upper half of the letters. */
  shine?: { color: string; alpha?: string };
}

export interface LayeredOptions extends EventTimes {
  an?: number;
  /** Added to the end of every copy's tags, so that all copies move together. */
  motion?: string;
  delay?: number;
  fade?: number;
  /** Added after the font in every copy. */
  extra?: string;
  /** Distance that the line moves up while it fades in. */
  rise?: number;
}

export function layered(
  k: MotionKit,
  x: number,
  y: number,
  parts: Parts,
  px: number,
  look: TextLook,
  options: LayeredOptions = {},
): void {
  const { an = 5, motion = '', delay = 0, fade = 90, extra = '', rise = 0, start, end } = options;
  const { glow, soft, extrude, hard, bands, shine } = look;
  const text = plain(parts);
  const base = (look.font ?? FONTS.big) + (look.tracking === 0 ? '' : tracking(px, look.tracking)) + extra;
  const outline = px * (look.stroke ?? RATIO.stroke);
  const shown = appear(k, delay, fade);
  const slowly = (alpha = '70') => appear(k, delay, 2 * fade, { fill: alpha, line: alpha });
  function copy(color: string, tags: string, { body = text as Parts, cx = x, cy = y, move = '' } = {}): void {
    const lift = rise > 0 ? moveTag([cx, cy + rise, cx, cy, delay, delay + fade]) : '';
    emit(k, cx, cy, body, px, { an, color, start, end, tags: (move || lift) + base + tags + motion });
  }
  const strip = (top: number, bottom: number) => `\\bord0${clipRect(x - k.W, top, x + k.W, bottom)}`;

  if (glow) {
    const spread =
      stroke(k, glow.color, px * (glow.width ?? RATIO.glow)) + blur(px * (glow.blur ?? RATIO.glow));
    copy(glow.color, spread + slowly(glow.alpha));
  }
  if (soft) {
    const tags = stroke(k, BLACK, outline) + blur(px * (soft.blur ?? RATIO.softBlur)) + slowly(soft.alpha);
    copy(BLACK, tags, { cx: x + px * (soft.dx ?? 0), cy: y + px * (soft.dy ?? RATIO.softY) });
  }
  if (extrude) {
    const { dx = 0.45, dy = 1, front, back } = extrude;
    const depth = px * (extrude.depth ?? RATIO.depth);
    const steps = clamp(Math.round(depth / (2.2 * k.U)), 5, 14);
    const slices = times(steps, (index) => {
      const share = (steps - index) / steps;
      const move = moveTag([x, y, x + dx * depth * share, y + dy * depth * share, delay + 110, delay + 380]);
      return { share, move };
    });
    k.entered(delay + 380);
    for (const { move } of slices) copy(look.line, stroke(k, look.line, outline) + shown, { move });
    for (const { share, move } of slices) copy(k.mixColor(front, back, share), `\\bord0${shown}`, { move });
  }
  const shadow = hard
    ? drop(k, hard.color, px * (hard.dx ?? RATIO.hardX), px * (hard.dy ?? RATIO.hardY))
    : '';
  copy(look.face, stroke(k, look.line, extrude ? px * RATIO.thin : outline) + shadow + shown, {
    body: parts,
  });
  for (const [index, color] of bands?.entries() ?? []) {
    const height = (1.12 * px) / bands!.length;
    const top = y - 0.56 * px + index * height;
    copy(color, strip(top, top + height + 1) + shown);
  }
  if (shine) {
    copy(
      shine.color,
      strip(y - 0.62 * px, y - 0.12 * px) + appear(k, delay, fade, { fill: shine.alpha ?? '50' }),
    );
  }
}

export const crown = (w: number, h: number) =>
  scalePath('m 0 1 l 0 0.2 l 0.26 0.56 l 0.5 0 l 0.74 0.56 l 1 0.2 l 1 1', w, h);

/** Returns a drip of paint with a round end. */
export function drip(w: number, h: number): string {
  const r = w / 2;
  const c = KAPPA * r;
  return whole`m 0 0 l ${w} 0 l ${w} ${h - r} b ${w} ${h - r + c} ${r + c} ${h} ${r} ${h} b ${r - c} ${h} 0 ${h - r + c} 0 ${h - r}`;
}
