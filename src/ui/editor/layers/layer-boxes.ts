// Computes the places of new and existing layers on the frame, and snapping during a resize. Values are shares of the
// frame, so that they stay valid in another format.
import { coveredArea } from '#editing/layers/least-covered.ts';
import type { Box } from '#geometry/crop-framing.ts';
import { geometryFor } from '#geometry/render-geometry.ts';
import { clamp, positiveOr, roundTo } from '#shared/numbers.ts';
import {
  fillsFrame,
  type LayerMeasures,
  layerBox,
  USUAL_RATIOS,
} from '#shared/project/layers/layer-kinds.ts';
import type { Aspect, Layer } from '#shared/project/project-types.ts';
import type { Size } from '#shared/render/render-types.ts';

/** Top left corner and width. The height follows from the picture's shape. */
type LayerPlace = Pick<Box, 'x' | 'y' | 'w'>;
type PictureKind = 'image' | 'video';

const GRAIN = 3;
const SLACK = 1e-9;

/** Places on an upright frame. */
const NEW_PLACES: Record<PictureKind, LayerPlace> = {
  image: { x: 0.6, y: 0.14, w: 0.34 },
  video: { x: 0.15, y: 0.3, w: 0.7 },
};
const PICTURE = { height: 0.3, least: 0.1, most: 0.34, step: 0.02, top: 0.08, right: 0.06 };
const WIDEST_VIDEO = 0.7;

const NUDGE = 0.04;
const NUDGES = 20;
const SAME_PLACE = 5e-4;

const rounded = (value: number) => roundTo(value, GRAIN);

export function shapeOf(aspect: Aspect): number {
  const { width, height } = geometryFor(aspect).renderSize;
  return width / height;
}

/** The initial place of a picture or video. `ratio` is its height divided by its width. */
export function defaultLayerRect(kind: PictureKind, aspect: Aspect, ratio?: number): LayerPlace {
  const place = NEW_PLACES[kind];
  if (aspect === '9:16') return place;
  const tall = positiveOr(ratio, USUAL_RATIOS[kind]) * shapeOf(aspect);
  if (aspect !== '16:9' && place.y + place.w * tall <= 1 + SLACK) return place;
  return kind === 'image' ? besideTheMiddle(tall) : inTheMiddle(tall, aspect);
}

/** `tall` is the height for each unit of width, in shares of the frame. */
function besideTheMiddle(tall: number): LayerPlace {
  const { height, least, most, step, top, right } = PICTURE;
  const steps = (length: number) => Math.floor(length / step + SLACK) * step;
  let w = rounded(clamp(height / tall, least, most));
  if (top + w * tall > 1 + SLACK) w = rounded(Math.max(step, steps((1 - top) / tall)));
  const y = top + w * tall <= 1 + SLACK ? top : Math.max(0, steps(1 - w * tall));
  return { x: rounded(1 - right - w), y: rounded(y), w };
}

function inTheMiddle(tall: number, aspect: Aspect): LayerPlace {
  const w = Math.min(WIDEST_VIDEO, WIDEST_VIDEO / tall);
  const room = Math.max(0, 1 - w * tall);
  const y = aspect === '16:9' ? room / 2 : Math.min(NEW_PLACES.video.y, room);
  return { x: rounded((1 - w) / 2), y: rounded(y), w: rounded(w) };
}

/** Returns the box that a layer covers, in pixels of a given frame. */
export function layerPixelRect(layer: Layer, frame: Size, measures?: LayerMeasures): Box {
  return layerBox(layer, frame.height > 0 ? frame.width / frame.height : 1, measures);
}

/** Returns the box that a layer covers, in shares of the frame. */
export function layerFrameRect(layer: Layer, aspect: Aspect, measures?: LayerMeasures): Box {
  return layerPixelRect(layer, { width: shapeOf(aspect), height: 1 }, measures);
}

type LayerTime = Pick<Layer, 'from' | 'to'>;
export const overlapsInTime = (one: LayerTime, other: LayerTime) =>
  one.from < other.to && other.from < one.to;
const isSame = (one: number, other: number) => Math.abs(one - other) < SAME_PLACE;

/** Moves a new layer slightly when another of its kind is at exactly the same place. */
export function nudgeNewLayer<New extends Layer>(
  layer: New,
  layers: readonly Layer[],
  aspect: Aspect,
  ratio?: number,
): New {
  if (layer.kind === 'blur' || fillsFrame(layer)) return layer;
  const isTaken = (new_: New) =>
    layers.some(
      (other) =>
        other.id !== new_.id &&
        other.kind === new_.kind &&
        isSame(other.x, new_.x) &&
        isSame(other.y, new_.y) &&
        overlapsInTime(other, new_),
    );
  let moved = layer;
  for (let nudges = 0; nudges < NUDGES && isTaken(moved); nudges += 1) {
    const box = layerFrameRect(moved, aspect, { ratio });
    const x = rounded(moved.x + clamp(1 - box.x - box.w, 0, NUDGE));
    const y = rounded(moved.y + clamp(1 - box.y - box.h, 0, NUDGE));
    if (x === moved.x && y === moved.y) break;
    moved = { ...moved, x, y };
  }
  return moved;
}

/** Distance between a new layer and the one it avoids. */
const GAP = 0.01;

const meets = (one: Box, other: Box) =>
  one.x < other.x + other.w - SLACK &&
  other.x < one.x + one.w - SLACK &&
  one.y < other.y + other.h - SLACK &&
  other.y < one.y + one.h - SLACK;

/**
 * Returns how far a box must move down or up to overlap nothing; null when there is no such place between `top` and
 * `bottom`. Of several places it takes the one that covers least of the faces, then the nearest.
 */
export function wayClear(
  box: Box,
  taken: readonly Box[],
  { top, bottom }: { top: number; bottom: number },
  faces: readonly Box[] = [],
): number | null {
  const near = [...taken, ...faces];
  if (!near.some((other) => meets(box, other))) return 0;
  const ways = [0, ...near.flatMap(({ y, h }) => [y + h + GAP - box.y, y - GAP - box.h - box.y])];
  const free = ways.filter((way) => {
    const moved = { ...box, y: box.y + way };
    return moved.y >= top && moved.y + box.h <= bottom && !taken.some((other) => meets(moved, other));
  });
  const covered = (way: number) => coveredArea({ ...box, y: box.y + way }, faces);
  // When both ways are equally long, the box moves down.
  return (
    free.sort((one, other) => covered(one) - covered(other) || rounded(Math.abs(one) - Math.abs(other)))[0] ??
    null
  );
}

export interface SnapLines {
  xs: readonly number[];
  ys: readonly number[];
}

export interface SnappedRect {
  rect: Box;
  lines: { x: number | null; y: number | null };
}

export function nearestLine(edge: number, lines: readonly number[], reach: number): number | null {
  const near = lines.filter((line) => Math.abs(line - edge) <= reach);
  return near.length > 0
    ? near.reduce((best, line) => (Math.abs(line - edge) < Math.abs(best - edge) ? line : best))
    : null;
}

/**
 * Snaps the right and lower edge of a box whose top left corner is fixed. `ratio` is its fixed height divided by its
 * width.
 */
export function snapResizeRect(
  rect: Box,
  { xs, ys }: SnapLines,
  distance: { x: number; y: number },
  { ratio, minSide }: { ratio?: number; minSide: number },
): SnappedRect {
  const { x, y, w, h } = rect;
  const toX = nearestLine(x + w, xs, distance.x);
  const toY = nearestLine(y + h, ys, distance.y);
  const fits = (width: number, height: number) =>
    Math.min(width, height) >= minSide - SLACK && x + width <= 1 + SLACK && y + height <= 1 + SLACK;

  if (ratio !== undefined) {
    const candidates = [
      { line: { x: toX, y: null }, width: toX === null ? null : toX - x, gap: Math.abs((toX ?? 0) - x - w) },
      {
        line: { x: null, y: toY },
        width: toY === null ? null : (toY - y) / ratio,
        gap: Math.abs((toY ?? 0) - y - h),
      },
    ].sort((one, other) => one.gap - other.gap);
    const found = candidates.find(({ width }) => width !== null && fits(width, width * ratio));
    if (!found) return { rect, lines: { x: null, y: null } };
    const width = found.width!;
    return { rect: { x, y, w: rounded(width), h: rounded(width * ratio) }, lines: found.line };
  }
  const width = toX !== null && fits(toX - x, h) ? toX - x : null;
  const height = toY !== null && fits(width ?? w, toY - y) ? toY - y : null;
  if (width === null && height === null) return { rect, lines: { x: null, y: null } };
  return {
    rect: { x, y, w: rounded(width ?? w), h: rounded(height ?? h) },
    lines: { x: width === null ? null : toX, y: height === null ? null : toY },
  };
}
