/**
 * Computes the crop for a face. A cut stores only its face and never the crop, so that every layout can frame it again.
 */

import { DEFAULT_SOURCE_ASPECT, sourceWindowRect } from '#geometry/render-geometry.ts';
import { clamp, positiveOr, roundTo } from '#shared/numbers.ts';
import { type FaceSummary, MAX_VIDEO_ZOOM } from '#shared/project/project-types.ts';
import type { FaceFraming } from '#shared/render/render-types.ts';

/**
 * `face` is the share of the window's height that a face should take. `medium` is the share of the zoom that a medium
 * shot keeps.
 */
const FILL = { face: 0.18, maxZoom: 1.8, medium: 0.3 };
/** Limit for a box that isn't filled completely, unless the user sets another one. */
export const FACE_MAX_ZOOM = 2.1;
const FIT = { face: 0.25, maxZoom: FACE_MAX_ZOOM, medium: 0.5 };
export const FACE_Y_IN_WINDOW = 0.4;
/** Distance of a face from the middle, so that there is more space in the direction in which it looks. */
const LEAD_ROOM = 0.1;
const PUNCH_IN = 1.15;

/** Returns the horizontal position of a face within its window. */
export const lookAt = (look = 0) => 0.5 - LEAD_ROOM * look;

/** Returns the alignment that puts a point of the source at a given place in a window of this size. */
export function exactAlign(point: number, size: number, place: number): number {
  return 1 - size > 1e-6 ? clamp((point - place * size) / (1 - size), 0, 1) * 100 : 50;
}

export const alignPercent = (point: number, size: number, place = 0.5) =>
  Math.round(exactAlign(point, size, place));

interface FaceWindow {
  /** When absent, the window has the shape of the source. */
  targetAspect?: number;
  /** Returns the wanted zoom for the height of the widest window. */
  zoomFor(widest: number): number;
  /** Where the face's centre is in the window, from the top. */
  faceY?: number;
}

export function framingAround(
  face: FaceSummary,
  { targetAspect, zoomFor, faceY = FACE_Y_IN_WINDOW }: FaceWindow,
): FaceFraming {
  const sourceAspect = positiveOr(face.aspect, DEFAULT_SOURCE_ASPECT);
  const { w, h } = sourceWindowRect({}, { sourceAspect, targetAspect });
  const zoom = zoomFor(h);
  return {
    zoom: roundTo(zoom, 2),
    alignX: alignPercent(face.cx, w / zoom, lookAt(face.look)),
    alignY: alignPercent(face.cy, h / zoom, faceY),
  };
}

/** The box in which a layout shows the source. If it isn't filled, the source keeps its own shape. */
export interface FaceBoxShape {
  fill: boolean;
  targetAspect: number;
  /** For a box that isn't filled completely. */
  maxZoom?: number;
}

export function framingForFace(
  face: FaceSummary | null,
  { fill, targetAspect, maxZoom = FIT.maxZoom }: FaceBoxShape,
): FaceFraming | null {
  if (!face || !(face.h > 0)) return null;
  const rule = fill ? FILL : { ...FIT, maxZoom: clamp(maxZoom, 1, MAX_VIDEO_ZOOM) };
  return framingAround(face, {
    targetAspect: fill ? targetAspect : undefined,
    zoomFor(widest) {
      const zoom = clamp((rule.face * widest) / face.h, 1, rule.maxZoom);
      return face.shot === 'medium' ? 1 + (zoom - 1) * rule.medium : zoom;
    },
  });
}

/** Returns the share of the source that the window shows at zoom 1. */
export const widestWindow = ({ fill, targetAspect }: FaceBoxShape, sourceAspect: number) =>
  sourceWindowRect({}, { sourceAspect, targetAspect: fill ? targetAspect : undefined });

/** Enlarges every second framed cut, because equal sizes on both sides of a cut look like a jump. */
export function withPunchIn(framings: (FaceFraming | null)[]): (FaceFraming | null)[] {
  let framed = 0;
  return framings.map((framing) => {
    if (!framing || framed++ % 2 === 0) return framing;
    return { ...framing, zoom: roundTo(Math.min(FIT.maxZoom, framing.zoom * PUNCH_IN), 2) };
  });
}
