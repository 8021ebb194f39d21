// Moves the start or end of a layer with the pointer. Both stay inside the clip and keep a minimum distance.

import type { Edge } from '#editing/cuts/trim-drag.ts';
import type { JoinedSeconds, SourceSeconds } from '#shared/clocks.ts';
import { clamp } from '#shared/numbers.ts';
import { type CutSpan, outputTimeAt, spanLength } from '#shared/project/cuts/cut-times.ts';
import { LAYER_SNAP_PX, MIN_LAYER_SECONDS } from '#shared/project/editor-limits.ts';
import { type Layer, roundSeconds } from '#shared/project/project-types.ts';
import type { Zoom } from '#ui/features/timeline/scale/timeline-layout.ts';

const EDGE = 1e-9;

interface LayerDrag {
  layer: Layer;
  edge: Edge;
  pointerSource?: SourceSeconds;
  pointerOutput?: JoinedSeconds;
  segments: readonly CutSpan[];
  /** Snapping points, on the same clock as the pointer's time. */
  candidates: readonly number[];
  zoom: Zoom;
  /** Switches snapping off. */
  free?: boolean;
}

interface LayerDragAnswer {
  patch: { from: JoinedSeconds } | { to: JoinedSeconds } | null;
  snapped: number | null;
}

export function layerEdgeDrag(drag: LayerDrag): LayerDragAnswer {
  const { layer, edge, pointerSource = Number.NaN, pointerOutput, segments, candidates, zoom, free } = drag;
  const toOutput = (time: number) =>
    pointerOutput === undefined ? outputTimeAt(time, segments) : (time as JoinedSeconds);
  const length = segments.reduce((sum, cut) => sum + spanLength(cut), 0);
  let time = pointerOutput ?? toOutput(pointerSource);
  const nothing: LayerDragAnswer = { patch: null, snapped: null };
  if (!(length > 0) || !Number.isFinite(pointerOutput ?? pointerSource)) return nothing;

  let snapped: number | null = null;
  let nearest = LAYER_SNAP_PX / zoom.pxPerSecond + EDGE;
  const pointer = time;
  for (const candidate of free ? [] : candidates) {
    const at = toOutput(candidate);
    const distance = Math.abs(at - pointer);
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
