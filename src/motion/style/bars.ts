/** Draws the bars of charts. */

import { clipRect, type MotionKit } from '../kit/motion-kit.ts';
import { KAPPA, whole } from '../kit/paths.ts';
import { WHITE } from './looks.ts';

export function roundTop(w: number, h: number, radius: number): string {
  const R = Math.max(0, Math.min(radius, w / 2, h));
  const c = KAPPA * R;
  return whole`m 0 ${h} l 0 ${R} b 0 ${R - c} ${R - c} 0 ${R} 0 l ${w - R} 0 b ${w - R + c} 0 ${w} ${R - c} ${w} ${R} l ${w} ${h}`;
}

function roundRight(w: number, h: number, radius: number): string {
  const q = Math.min(radius, h / 2);
  const bend = w - 0.45 * q;
  return whole`m 0 0 l ${w - q} 0 b ${bend} 0 ${w} ${0.22 * h} ${w} ${0.5 * h} b ${w} ${0.78 * h} ${bend} ${h} ${w - q} ${h} l 0 ${h}`;
}

export interface BarOptions {
  /** With `up`, the position is the bar's bottom left. With `right`, it is the top left. */
  dir?: 'up' | 'right';
  radius?: number;
  delay?: number;
  dur?: number;
  /** Share of white that is mixed into the top. */
  lift?: number;
  bands?: number;
  tags?: string;
  /** Replaces the bar's own shape. */
  path?: string;
}

/** Draws a bar that grows slightly too far and back, and is lighter towards its top. Returns its path. */
export function gradBar(
  k: MotionKit,
  x: number,
  y: number,
  w: number,
  h: number,
  color: string,
  options: BarOptions = {},
): string {
  const {
    dir = 'up',
    radius = Math.min(w, h) / 2,
    delay = 0,
    dur = 620,
    lift = 0.3,
    bands = 12,
    tags = '',
  } = options;
  const { an, top, axis, span, outline } =
    dir === 'up'
      ? { an: 1, top: y - h, axis: '\\fscy', span: 2.2, outline: roundTop }
      : { an: 7, top: y, axis: '\\fscx', span: 1.6, outline: roundRight };
  const path = options.path ?? outline(w, h, radius);
  const mid = delay + Math.round(0.7 * dur);
  const grow = whole`${axis}0\\t(${delay},${mid},0.55,${axis}103.5)\\t(${mid},${delay + dur},1.3,${axis}100)`;
  k.entered(delay + dur);
  k.shape(x, y, path, { color, an, tags: grow + tags });
  // Each band begins at the top and has its own depth, so that the lighter ones add up without gaps.
  for (let band = bands - 1; band >= 0; band -= 1) {
    const share = 1 - band / bands;
    const clip = clipRect(x - 4, top - 4, x + w + 4, top + (h * (band + 1)) / (bands * span) + 1);
    k.shape(x, y, path, {
      color: k.mixColor(color, WHITE, lift * share * share),
      an,
      tags: grow + clip + tags,
    });
  }
  return path;
}
