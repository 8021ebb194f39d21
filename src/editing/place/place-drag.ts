// Moves and resizes a freely placed video by dragging. All measures are shares of the frame.
import type { Box } from '#geometry/crop-framing.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import { MAX_PLACE_SIZE, MIN_PLACE_SIZE, type VideoPlace } from '#shared/project/project-types.ts';
import type { Point } from '#shared/render/caption-types.ts';

export type Corner = 'nw' | 'ne' | 'sw' | 'se';
type Sides = Pick<Box, 'w' | 'h'>;

export interface SnapTargets {
  xs: readonly number[];
  ys: readonly number[];
}

/** The guide lines that the box snapped to, or null for an axis without one. */
export interface HeldLines {
  x: number | null;
  y: number | null;
}

export const NO_LINES: HeldLines = { x: null, y: null };

export const heldSize = (size: number) => roundTo(clamp(size, MIN_PLACE_SIZE, MAX_PLACE_SIZE), 2);

const inFrame = (centre: number, side: number) => clamp(centre, side / 2, 1 - side / 2);

function movedAlong(centre: number, side: number, travel: number, lines: readonly number[], reach: number) {
  const wanted = inFrame(inFrame(centre, side) + travel, side);
  const [held] = lines
    .flatMap((line) => [0, side / 2, -side / 2].map((offset) => ({ line, at: line + offset })))
    .filter(({ at }) => Math.abs(at - wanted) <= reach && Math.abs(inFrame(at, side) - at) < 1e-9)
    .sort((one, other) => Math.abs(one.at - wanted) - Math.abs(other.at - wanted));
  return { at: roundTo(held?.at ?? wanted, 4), line: held?.line ?? null };
}

/** Keeps the box inside the frame. Its middle or an edge snaps to a guide line that comes near. */
export function movedPlace(
  place: VideoPlace,
  { w, h }: Sides,
  travel: Point,
  { xs, ys }: SnapTargets,
  tolerance: Point,
): { place: VideoPlace; lines: HeldLines } {
  const across = movedAlong(place.x, w, travel.x, xs, tolerance.x);
  const down = movedAlong(place.y, h, travel.y, ys, tolerance.y);
  return { place: { ...place, x: across.at, y: down.at }, lines: { x: across.line, y: down.line } };
}

/** Returns the size at which the dragged corner lies on a nearby guide line. `box` is the video at its current size. */
export function snapCornerResize(
  box: Sides,
  place: VideoPlace,
  size: number,
  { corner, targets, tolerance }: { corner: Corner; targets: SnapTargets; tolerance: Point },
): { size: number; lines: HeldLines } {
  const axes = [
    { axis: 'x', lines: targets.xs, unit: box.w / place.size, way: corner.endsWith('e') ? 1 : -1 },
    { axis: 'y', lines: targets.ys, unit: box.h / place.size, way: corner.startsWith('s') ? 1 : -1 },
  ] as const;
  const [held] = axes
    .flatMap(({ axis, lines, unit, way }) => {
      const cornerAt = (at: number) => {
        const side = Math.min(1, unit * at);
        return inFrame(place[axis], side) + (way * side) / 2;
      };
      return lines.flatMap((line) => {
        const fitted = roundTo((2 * way * (line - place[axis])) / unit, 2);
        const [gap, gapLeft] = [Math.abs(line - cornerAt(size)), Math.abs(line - cornerAt(fitted))];
        const holds = fitted === heldSize(fitted) && Math.max(gap, gapLeft) <= tolerance[axis];
        return holds ? [{ size: fitted, lines: { ...NO_LINES, [axis]: line }, gap }] : [];
      });
    })
    .sort((one, other) => one.gap - other.gap);
  return { size: held?.size ?? size, lines: held?.lines ?? NO_LINES };
}
