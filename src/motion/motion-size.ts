/** Draws a motion to measure its size and how far it can be moved, for use in the page. */

import { escapeAssText, formatAssTime } from '#ass/ass-text.ts';
import type { Box } from '#geometry/crop-framing.ts';
import { clamp } from '#shared/numbers.ts';
import type { PlayRes, Point } from '#shared/render/caption-types.ts';
import type { Size } from '#shared/render/render-types.ts';
import { parseSetTemplate, WHOLE } from './catalogue.ts';
import { motionDefaultPlace } from './default-place.ts';
import type { MotionSpec } from './kit/motion-kit.ts';
import { motionBoxOf } from './motion-box.ts';
import { motionEvents } from './motion-graphics.ts';

type Spec = MotionSpec & { template: string };

/**
 * Draws with estimated text widths. By default it uses a length of three seconds and the template's default position.
 */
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

/**
 * Returns the size of a motion on a frame of this shape, in shares of the frame. By default it is measured at the
 * template's default position.
 */
export function motionSize(spec: Spec, frame: Size): Size {
  if (WHOLE.includes(spec.template)) return { width: 1, height: 1 };
  const box = boxOn(spec, frame);
  return { width: box?.w ?? 0, height: box?.h ?? 0 };
}

/** Limits of a layer's position on one axis. `gain` is how far the drawing moves relative to the position. */
export type AxisRange = Record<'least' | 'most' | 'gain', number>;
export type AnchorRange = Record<keyof Point, AxisRange>;

/** Shares of the frame by which rounding may move an edge. */
const ROUNDING = 0.002;
const HALVINGS = 6;
/** `step` is the distance to both sides at which the gain is measured, and `error` is the error that this causes. */
const PROBE = { step: 0.02, error: 0.04 };
/** When a drawing at full size couldn't use more than `share` of the frame, it may shrink to `kept` of its size. */
const CRAMPED = { share: 0.35, kept: 0.5 };

const fixedAt = (at: number): AxisRange => ({ least: at, most: at, gain: 1 });

/**
 * `boxAt` returns start and size of the drawing on this axis. Returns null when the drawing doesn't follow the
 * position.
 */
function axisRange(
  boxAt: (at: number) => [start: number, size: number],
  middle: number,
  mayLag: boolean,
): AxisRange | null {
  const [start, size] = boxAt(middle);
  const centreAt = (at: number) => boxAt(at).reduce((from, length) => from + length / 2);
  const measured = (centreAt(middle + PROBE.step) - centreAt(middle - PROBE.step)) / (2 * PROBE.step);
  if (measured < 2 * PROBE.error) return null;
  const gain = mayLag ? Math.min(1, measured) : 1;

  function farthest(move: number, kept: number): number {
    const follows = (at: number) => {
      const [ownStart, ownSize] = boxAt(at);
      const slack = ROUNDING + Math.abs(size - ownSize) + (mayLag ? PROBE.error * Math.abs(at - middle) : 0);
      return ownSize >= kept * size - ROUNDING && Math.abs(ownStart - start - gain * (at - middle)) <= slack;
    };
    let [good, bad] = [middle, clamp(middle + move / gain, 0, 1)];
    if (follows(bad)) return bad;
    for (let count = 0; count < HALVINGS; count += 1) {
      const between = (good + bad) / 2;
      if (follows(between)) good = between;
      else bad = between;
    }
    return good;
  }
  const ends = (kept: number) => ({
    least: farthest(-start, kept),
    most: farthest(1 - start - size, kept),
    gain,
  });
  const whole = ends(1);
  return 1 - size - gain * (whole.most - whole.least) > CRAMPED.share ? ends(CRAMPED.kept) : whole;
}

/**
 * Returns where a motion can be placed so that the drawing follows its position and keeps its size. Closer to an edge,
 * each drawer moves or shrinks the drawing by its own rules. So the limits are found by drawing.
 */
export function motionRange(spec: Spec & Point, frame: Size): AnchorRange {
  const boxAt = (point: Point) =>
    boxOn({ ...spec, x: point.x, y: point.y }, frame) ?? { x: 0, y: 0, w: 1, h: 1 };
  const home = motionDefaultPlace(spec.template);
  const first = boxAt(home);
  const middle = {
    x: clamp(home.x + 0.5 - first.x - first.w / 2, 0, 1),
    y: clamp(home.y + 0.5 - first.y - first.h / 2, 0, 1),
  };
  function rangeOn(axis: keyof Point, side: 'w' | 'h'): AxisRange {
    const along = (at: number): [number, number] => {
      const box = boxAt({ ...middle, [axis]: at });
      return [box[axis], box[side]];
    };
    // Tall sets are drawn closer to the middle than their position.
    const mayLag = axis === 'y' && parseSetTemplate(spec.template) !== null;
    return axisRange(along, middle[axis], mayLag) ?? fixedAt(spec[axis]);
  }
  return { x: rangeOn('x', 'w'), y: rangeOn('y', 'h') };
}
