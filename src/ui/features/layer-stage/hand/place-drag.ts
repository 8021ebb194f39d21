// Computes a layer's place when the user moves or resizes it. All positions are shares of the frame.
import type { Box } from '#geometry/crop-framing.ts';
import type { AnchorRange, AxisRange } from '#motion/motion-size.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import type { Patch } from '#shared/project/edit-commands.ts';
import {
  DEFAULT_TEXT_SIZE,
  MAX_TEXT_SIZE,
  MIN_TEXT_SIZE,
  resizedFields,
} from '#shared/project/layers/layer-kinds.ts';
import type { Layer, TextLayer } from '#shared/project/project-types.ts';
import type { Point } from '#shared/render/caption-types.ts';
import {
  nearestLine,
  type SnapLines,
  type SnappedRect,
  snapResizeRect,
} from '#ui/editor/layers/layer-boxes.ts';

const MIN_SIDE = 0.03;

const layerShare = (value: number) => roundTo(clamp(value, 0, 1), 4);

interface Snapping extends SnapLines {
  distance: Point;
}

export interface Dragged extends SnappedRect {
  patch: Patch<Layer>;
}

/** Removes a layer from the automatic brand row, which would otherwise move it back. */
const BY_HAND = { brandRow: null } as const;
const WHOLE_AXIS: AxisRange = { least: 0, most: 1, gain: 1 };
const ANYWHERE: AnchorRange = { x: WHOLE_AXIS, y: WHOLE_AXIS };
const NO_LINES = { x: null, y: null };

export function snapLinesOf(boxes: readonly Box[]): SnapLines {
  const all = [{ x: 0, y: 0, w: 1, h: 1 }, ...boxes];
  return {
    xs: all.flatMap(({ x, w }) => [x + w / 2, x, x + w]),
    ys: all.flatMap(({ y, h }) => [y + h / 2, y, y + h]),
  };
}

/**
 * Moves a box along one axis. It can't leave the frame further than it already did. A position outside the allowed
 * range counts as the range's end.
 */
function slide(
  anchor: number,
  { least, most, gain }: AxisRange,
  start: number,
  side: number,
  by: number,
  lines: readonly number[] = [],
  reach = 0,
) {
  const room = 1 - side;
  const from = clamp(anchor, least, most);
  const held = (move: number) =>
    clamp(
      clamp(start + move, Math.min(0, room, start), Math.max(0, room, start)) - start,
      gain * (least - from),
      gain * (most - from),
    );
  const free = held(by);
  const [caught] = [start + side / 2, start, start + side]
    .flatMap((edge) => {
      const line = nearestLine(edge + free, lines, reach);
      return line !== null && Math.abs(held(line - edge) - (line - edge)) < 1e-9
        ? { line, move: line - edge }
        : [];
    })
    .sort((one, other) => Math.abs(one.move - free) - Math.abs(other.move - free));
  const { line, move } = caught ?? { line: null, move: free };
  return { line, move, anchor: layerShare(from + move / gain) };
}

export function movedLayer(layer: Layer, box: Box, by: Point, snap?: Snapping, range = ANYWHERE): Dragged {
  const across = slide(layer.x, range.x, box.x, box.w, by.x, snap?.xs, snap?.distance.x);
  const down = slide(layer.y, range.y, box.y, box.h, by.y, snap?.ys, snap?.distance.y);
  return {
    patch: { ...BY_HAND, x: across.anchor, y: down.anchor },
    rect: { ...box, x: box.x + across.move, y: box.y + down.move },
    lines: { x: across.line, y: down.line },
  };
}

/** Resizes a layer by its lower right corner. The upper left corner stays in place. */
export function resizedLayer(layer: Layer, box: Box, by: Point, snap?: Snapping): Dragged {
  const { x, y } = box;
  const snapped = (rect: Box, ratio?: number) =>
    snap
      ? snapResizeRect(rect, snap, snap.distance, { ratio, minSide: MIN_SIDE })
      : { rect, lines: NO_LINES };
  const fields = resizedFields(layer);
  if (fields.includes('h')) {
    const side = (own: number, room: number) => clamp(own, MIN_SIDE, Math.max(MIN_SIDE, room));
    const { rect, lines } = snapped({ x, y, w: side(box.w + by.x, 1 - x), h: side(box.h + by.y, 1 - y) });
    return { rect, lines, patch: { w: layerShare(rect.w), h: layerShare(rect.h) } };
  }
  // Only the pointer's movement along the box's diagonal counts.
  const factor = 1 + (by.x * box.w + by.y * box.h) / (box.w ** 2 + box.h ** 2);
  if (fields.includes('size')) {
    const { size: before = DEFAULT_TEXT_SIZE } = layer as TextLayer;
    const size = clamp(Math.round(before * factor), MIN_TEXT_SIZE, MAX_TEXT_SIZE);
    const grown = size / before;
    return {
      rect: { x, y, w: box.w * grown, h: box.h * grown },
      lines: NO_LINES,
      patch: { ...BY_HAND, size, x: layerShare(x + (layer.x - x) * grown) },
    };
  }
  const ratio = box.h / box.w;
  const w = clamp(box.w * factor, MIN_SIDE, Math.max(box.w, Math.min(1 - x, (1 - y) / ratio)));
  const { rect, lines } = snapped({ x, y, w, h: w * ratio }, ratio);
  return { rect, lines, patch: { ...BY_HAND, w: layerShare(rect.w) } };
}
