// When a cut continues the previous one in the source, its window may start where the previous one ended and glide to
// its own place.
import { DEFAULT_SOURCE_ASPECT } from '#geometry/crop-framing.ts';
import { framingAt, windowCentre } from '#geometry/face-path.ts';
import { clamp, positiveOr, roundTo } from '#shared/numbers.ts';
import type { FaceSummary } from '#shared/project/project-types.ts';
import type { FaceFraming, PlanSegment } from '#shared/render/render-types.ts';
import { type FaceBoxShape, widestWindow } from './face-framing.ts';

const TOUCHING_SECONDS = 0.05;
/** A smaller change of the zoom isn't worth a movement. */
const LEAST_PULL_OUT = 0.97;

type Cut = Pick<PlanSegment, 'startSeconds' | 'endSeconds'>;

/** The paths of both framings count from the start of their cut. */
export function easeFromPrevious(
  framing: FaceFraming | null,
  previous: FaceFraming | null | undefined,
  previousCut: Cut | undefined,
  cut: Cut,
  face: FaceSummary | null,
  box: FaceBoxShape,
): FaceFraming | null {
  if (!framing || !previous || !previousCut || !face?.blend) return framing;
  const seconds = Math.min(face.blend, cut.endSeconds - cut.startSeconds);
  if (!(seconds > 0) || Math.abs(previousCut.endSeconds - cut.startSeconds) > TOUCHING_SECONDS)
    return framing;
  const from = previous.path
    ? framingAt(previous.path, previousCut.endSeconds - previousCut.startSeconds)
    : previous;
  const { zoom, alignX, alignY } = framing;
  const moves = Math.abs(from.alignX - alignX) >= 1 || Math.abs(from.alignY - alignY) >= 1;
  if (!moves && Math.abs(Math.log(from.zoom / zoom)) < 0.02) return framing;

  const aspect = positiveOr(face.aspect, DEFAULT_SOURCE_ASPECT);
  const { w, h } = widestWindow(box, aspect);
  /** Returns the earlier centre on an axis, and the zoom at which both windows are visible. */
  const along = (axis: 'alignX' | 'alignY', base: number) => {
    const [before, after] = [Math.min(1, base / from.zoom), Math.min(1, base / zoom)];
    const centre = roundTo(windowCentre(clamp(from[axis], 0, 100), before), 5);
    const extent =
      Math.abs(windowCentre(clamp(framing[axis], 0, 100), after) - centre) + (before + after) / 2;
    return { centre, fit: base / extent };
  };
  const [x, y] = [along('alignX', w), along('alignY', h)];
  const via = Math.max(1, Math.min(x.fit, y.fit));
  const ease = {
    at: 0,
    seconds: roundTo(seconds, 4),
    zoom: roundTo(from.zoom, 4),
    cx: x.centre,
    cy: y.centre,
    baseW: roundTo(w, 5),
    baseH: roundTo(h, 5),
    ...(face.via && via < LEAST_PULL_OUT * Math.min(from.zoom, zoom) && { via: roundTo(via, 4) }),
    aspect: roundTo(aspect, 4),
  };
  const path = framing.path ?? { zoom, keys: [{ t: 0, alignX, alignY, vx: 0, vy: 0 }] };
  return { ...framing, path: { ...path, ease } };
}
