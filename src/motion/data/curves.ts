/** Draws animated arcs and lines on a card, and the bubble with a point's value. */

import { clamp } from '#shared/numbers.ts';
import type { MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  barsAlong,
  blur,
  clipRect,
  during,
  NO_FADE,
  type Pair,
  polygon,
  stroke,
  times,
  whole,
} from '../style/index.ts';
import { count, dot, fading, type Panel, put, type TitledPanel } from './panel.ts';
import { hiddenUntil, inkOn, popIn, riseTo } from './pieces.ts';
import { numberFit, numberWidth } from './sizes.ts';

/** Degrees run clockwise from 12 o'clock. */
export function polar(cx: number, cy: number, r: number, degrees: number): Pair {
  const angle = ((degrees - 90) * Math.PI) / 180;
  return [cx + r * Math.cos(angle), cy + r * Math.sin(angle)];
}

/** Centre of a ring in the frame, its outer radius and its thickness. */
interface Ring {
  cx: number;
  cy: number;
  R: number;
  t: number;
}

/** Returns a segment of the ring in coordinates of the frame. */
export const ringPath = (k: MotionKit, { cx, cy, R, t }: Ring, a0 = 0, a1 = 359.9) =>
  k.shiftPath(k.arc(R, R, t, a0, a1), cx - R, cy - R);

export const discAt = (k: MotionKit, [x, y]: Pair, d: number) => k.shiftPath(k.disc(d), x - d / 2, y - d / 2);

/** Returns the disc that rounds an arc's end. */
export const capAt = (k: MotionKit, { cx, cy, R, t }: Ring, degrees: number) =>
  discAt(k, polar(cx, cy, R - t / 2, degrees), t);

/** Returns the share of the duration after which an ease-out movement has covered this share of its way. */
export const timeOfShare = (share: number) => 1 - Math.cbrt(1 - share);

/** Draws an arc that grows and slows down at its end. */
export function sweepArc(
  k: MotionKit,
  p: Panel,
  ring: Ring,
  a0: number,
  a1: number,
  { color, delay, dur, caps = true }: { color: string; delay: number; dur: number; caps?: boolean },
): void {
  const span = a1 - a0;
  if (span <= 0.2) return;
  const steps = Math.max(2, Math.ceil(span / 7));
  const angleOf = (step: number) => a0 + (span * step) / steps;
  const timeOf = (step: number) => delay + dur * timeOfShare(step / steps);
  for (let step = 0; step < steps; step += 1) {
    // The segments overlap to hide the gaps between them.
    const segment = ringPath(k, ring, angleOf(step), Math.min(a1, angleOf(step + 1) + 0.9));
    put(k, p, 0, 0, segment, { color, tags: riseTo(1, '00', timeOf(step), 1) });
  }
  k.entered(delay + dur);
  if (!caps) return;
  put(k, p, 0, 0, capAt(k, ring, a0), { color, tags: riseTo(1, '00', delay, 1) });
  for (let step = 1; step <= steps; step += 1) {
    const [at, isLast] = [timeOf(step - 1), step === steps];
    k.shape(0, 0, capAt(k, ring, angleOf(step)), {
      color,
      tags: (isLast ? '' : NO_FADE) + p.move(at),
      ...during(k, at, isLast ? undefined : timeOf(step) - at),
    });
  }
}

/** Returns a Catmull-Rom curve through the points. */
function smooth(points: readonly Pair[], per = 8): readonly Pair[] {
  if (points.length < 3) return points;
  const last = points.length - 1;
  const curve = times(last * per, (sample): Pair => {
    const [index, t] = [Math.floor(sample / per), (sample % per) / per];
    const along = (axis: 0 | 1) => {
      const near = (step: number) => points[clamp(index + step, 0, last)]![axis];
      const [a, b, c, d] = [near(-1), near(0), near(1), near(2)];
      return (
        b + 0.5 * ((c - a) * t + (2 * a - 5 * b + 4 * c - d) * t ** 2 + (3 * b - a - 3 * c + d) * t ** 3)
      );
    };
    return [along(0), along(1)];
  });
  return [...curve, points[last]!];
}

interface LineOptions {
  color: string;
  width: number;
  delay: number;
  dur: number;
  /** The line stays between these heights. */
  base: number;
  top: number;
  /** Fill below the line. With `strong`, the line is smoothed too. */
  area?: 'soft' | 'strong';
  dots?: boolean;
}

const AREA_LAYERS = 16;

/** Draws a line that grows from the left. Returns when it passes each point. */
export function drawLine(k: MotionKit, p: Panel, points: readonly Pair[], options: LineOptions): number[] {
  const { color, width, delay, dur, base, top, area, dots = true } = options;
  const xs = points.map(([x]) => x);
  const [x0, x1] = [Math.min(...xs) - 2 * width, Math.max(...xs) + 2 * width];
  const line = area === 'strong' ? smooth(points) : points;

  if (area) {
    const fill = polygon([[xs[0]!, base], ...line, [xs.at(-1)!, base]]);
    const [at, minY] = [delay + 0.45 * dur, Math.min(...line.map(([, y]) => y))];
    put(k, p, 0, 0, fill, fading(k, color, 'E4', at, 500));
    // Each layer ends higher than the one before, so that the fill is stronger near the line.
    for (let layer = 0; layer < AREA_LAYERS; layer += 1) {
      const look = fading(k, color, area === 'strong' ? 'F2' : 'F6', at + 30 * layer, 500);
      const bottom = minY + ((base - minY) * (AREA_LAYERS - layer)) / (AREA_LAYERS + 1);
      put(k, p, 0, 0, fill, { ...look, tags: clipRect(x0, top, x1, bottom) + look.tags });
    }
  }

  const band = (right: number) => clipRect(x0, top - 3 * width, right, base + 3 * width);
  const sweep = whole`${band(x0 + 1)}\\t(${delay},${delay + dur},0.6,${band(x1)})`;
  const path = barsAlong(line, width);
  const glow = `${stroke(k, color, 0.7 * width)}\\3a&HC8&${blur(9 * k.U)}`;
  put(k, p, 0, 0, path, { color, alpha: 'B0', tags: glow + sweep });
  put(k, p, 0, 0, path, { color, tags: sweep });
  const joints = line.slice(1, -1).map((point) => discAt(k, point, width));
  if (joints.length > 0) put(k, p, 0, 0, joints.join(' '), { color, tags: sweep });
  k.entered(delay + dur);

  const passes = xs.map((x) => delay + dur * clamp((x - x0) / (x1 - x0), 0, 1) ** (1 / 0.6));
  for (const [index, point] of dots ? points.entries() : []) {
    const at = Math.round(passes[index]!);
    dot(k, p, point, 2.6 * width, color, at, { dur: 280 });
    dot(k, p, point, 1.2 * width, p.look.panel, at + 30, { dur: 260 });
  }
  return passes;
}

/** Places the bubble above its point, or below when it would leave the card or cover the title. */
export function bubble(k: MotionKit, p: TitledPanel, [x, y]: Pair, text: string, delay: number): void {
  const { U } = k;
  const px = numberFit(k, [text], 60, 300 * U);
  const [w, h, tail] = [numberWidth(text, px) + 44 * U, 1.24 * px, 16 * U];
  const cx = Math.max(p.x0 + w / 2, Math.min(p.x1 - w / 2, x));
  const minTop = cx - w / 2 < p.titleEnd ? p.y0 - 0.26 * p.pad : p.top;
  const isAbove = y - 26 * U - tail - h >= minTop;
  const side = isAbove ? -1 : 1;
  const tipX = clamp(x - cx + w / 2, 24 * U, w - 24 * U);
  const tipY = y + side * 26 * U;
  const pointer = isAbove
    ? whole`m ${tipX - tail} ${h - 2} l ${tipX + tail} ${h - 2} l ${tipX} ${h + tail}`
    : whole`m ${tipX - tail} 2 l ${tipX} ${-tail} l ${tipX + tail} 2`;
  const path = `${k.rrect(w, h, 0.3 * h)} ${pointer}`;
  const [an, pops] = [isAbove ? 2 : 8, popIn(k, delay, { from: 40, over: 108 })];
  const shadow = blur(12 * U) + appear(k, delay, 200, { fill: '70' });
  put(k, p, cx, tipY + 8 * U, path, { an, color: BLACK, tags: shadow + pops });
  put(k, p, cx, tipY, path, { an, color: p.accent, tags: hiddenUntil(delay) + pops });
  const color = inkOn(k, p.accent);
  count(k, p, cx, tipY + side * (tail + h / 2), text, px, { color, delay: delay + 100, dur: 460 });
}
