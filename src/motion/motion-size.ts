/** What the page learns of a motion by drawing it: its size, and how far it can be moved. */

import { escapeAssText, formatAssTime } from '#ass/ass-text.ts';
import type { Box } from '#geometry/crop-framing.ts';
import { clamp } from '#shared/numbers.ts';
import type { PlayRes, Point } from '#shared/render/caption-types.ts';
import type { Size } from '#shared/render/render-types.ts';
import { WHOLE } from './catalogue.ts';
import { motionDefaultPlace } from './default-place.ts';
import type { MotionSpec } from './kit/motion-kit.ts';
import { motionBoxOf } from './motion-box.ts';
import { motionEvents } from './motion-graphics.ts';

type Spec = MotionSpec & { template: string };

/** With estimated text widths; for three seconds and at its default place unless it says otherwise. */
export function drawPlainly(spec: Spec, frame: PlayRes) {
  return motionEvents(
    { from: 0, to: 3, ...motionDefaultPlace(spec.template), ...spec },
    { playResX: frame.x, playResY: frame.y, formatTime: formatAssTime, escapeAssText },
  );
}

function boxOn(spec: Spec, { width, height }: Size): Box | null {
  const scale = 1080 / Math.min(width, height);
  const frame = { x: width * scale, y: height * scale };
  return motionBoxOf(drawPlainly(spec, frame).events, frame);
}

/** How large a motion is drawn on a frame of this shape, in shares of it; at its default place unless it names one. */
export function motionSize(spec: Spec, frame: Size): Size {
  if (WHOLE.includes(spec.template)) return { width: 1, height: 1 };
  const box = boxOn(spec, frame);
  return { width: box?.w ?? 0, height: box?.h ?? 0 };
}

export type AnchorRange = Record<keyof Point, readonly [least: number, most: number]>;

/** Shares of the frame by which rounding may move an edge. */
const ROUNDING = 0.002;
const HALVINGS = 6;

/**
 * Where a motion's point may lie so that the drawing follows it and keeps its size. Nearer to an edge the drawers push
 * it back or shrink it, each by its own rule, so the limits are found by drawing.
 */
export function motionRange(spec: Spec & Point, frame: Size): AnchorRange {
  const boxAt = (point: Point) => boxOn({ ...spec, x: point.x, y: point.y }, frame);
  const home = motionDefaultPlace(spec.template);
  const first = boxAt(home);
  const middle = first && {
    x: clamp(home.x + 0.5 - first.x - first.w / 2, 0, 1),
    y: clamp(home.y + 0.5 - first.y - first.h / 2, 0, 1),
  };
  const full = middle && boxAt(middle);
  if (!middle || !full) return { x: [spec.x, spec.x], y: [spec.y, spec.y] };

  const rangeOn = (axis: keyof Point, side: 'w' | 'h') => {
    const follows = (at: number) => {
      const box = boxAt({ ...middle, [axis]: at });
      const apart = box && [box.w - full.w, box.h - full.h, box[axis] - full[axis] - (at - middle[axis])];
      return apart?.every((share) => Math.abs(share) <= ROUNDING);
    };
    const farthest = (move: number) => {
      let [good, bad] = [middle[axis], clamp(middle[axis] + move, 0, 1)];
      if (follows(bad)) return bad;
      for (let count = 0; count < HALVINGS; count += 1) {
        const between = (good + bad) / 2;
        if (follows(between)) good = between;
        else bad = between;
      }
      return good;
    };
    const [least, most] = [farthest(-full[axis]), farthest(1 - full[axis] - full[side])];
    // A drawing that spans the frame doesn't read this coordinate.
    return most - least <= 2 * ROUNDING ? ([spec[axis], spec[axis]] as const) : ([least, most] as const);
  };
  return { x: rangeOn('x', 'w'), y: rangeOn('y', 'h') };
}
