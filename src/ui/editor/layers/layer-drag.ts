// Moves the start or end of a layer with the pointer. Both stay inside the clip and keep a minimum distance.

import type { Edge } from '#editing/cuts/trim-drag.ts';
import type { JoinedSeconds } from '#shared/clocks.ts';
import { clamp } from '#shared/numbers.ts';
import { type CutSpan, spanLength } from '#shared/project/cuts/cut-times.ts';
import { LAYER_SNAP_PX, MIN_LAYER_SECONDS } from '#shared/project/editor-limits.ts';
import { type Layer, roundSeconds } from '#shared/project/project-types.ts';
import type { Zoom } from '#ui/features/timeline/scale/timeline-layout.ts';

const EDGE = 1e-9;

interface LayerDrag {
  layer: Layer;
  edge: Edge;
  pointerOutput: JoinedSeconds;
  segments: readonly CutSpan[];
  /** Snapping points. */
  candidates: readonly JoinedSeconds[];
  zoom: Zoom;
}

interface LayerDragAnswer {
  patch: { from: JoinedSeconds } | { to: JoinedSeconds } | null;
  snapped: number | null;
}

export function layerEdgeDrag({
  layer,
  edge,
  pointerOutput,
  segments,
  candidates,
  zoom,
}: LayerDrag): LayerDragAnswer {
  const length = segments.reduce((sum, cut) => sum + spanLength(cut), 0);
  let time = pointerOutput;
  const nothing: LayerDragAnswer = { patch: null, snapped: null };
  if (!(length > 0) || !Number.isFinite(pointerOutput)) return nothing;

  let snapped: number | null = null;
  let nearest = LAYER_SNAP_PX / zoom.pxPerSecond + EDGE;
  for (const at of candidates) {
    const distance = Math.abs(at - pointerOutput);
    if (distance >= nearest) continue;
    [nearest, time, snapped] = [distance, at, at];
  }
  const min = edge === 'start' ? 0 : layer.from + MIN_LAYER_SECONDS;
  const max = edge === 'start' ? layer.to - MIN_LAYER_SECONDS : length;
  if (min > max) return nothing;
  const held = roundSeconds(clamp(time, min, max));
  if (time < min - EDGE || time > max + EDGE) snapped = null;
  const current = roundSeconds(edge === 'start' ? layer.from : layer.to);
  if (held === current) return { patch: null, snapped };
  return { patch: edge === 'start' ? { from: held } : { to: held }, snapped };
}
