import type { TimelineAxis } from '#editing/cuts/clip-clocks.ts';
import type { JoinedSeconds } from '#shared/clocks.ts';
import { clamp } from '#shared/numbers.ts';
import { cutSpans, joinedLength, outputTimeAt, spanLength } from '#shared/project/cuts/cut-times.ts';
import { type Clip, clipSpeed, roundSeconds } from '#shared/project/project-types.ts';
import type { LayerSpan } from '#ui/editor/layers/layer-actions.ts';
import { nearestLine } from '#ui/editor/layers/layer-boxes.ts';

/** Where a layer's time appears on the ruler. On the source's ruler it is split at the cuts. */
export function partsOn(axis: TimelineAxis, clip: Clip, { from, to }: LayerSpan): LayerSpan[] {
  if (axis.kind === 'output') {
    const [speed, end] = [clipSpeed(clip), joinedLength(clip)];
    return from <= end ? [{ from: from / speed, to: Math.min(to, end) / speed }] : [];
  }
  let at = 0;
  return cutSpans(clip).flatMap((cut) => {
    const start = at;
    at += spanLength(cut);
    const source = (second: number) => cut.sourceStart + (clamp(second, start, at) - start) * (cut.rate ?? 1);
    return from < at && start < to ? { from: source(from), to: source(to) } : [];
  });
}

export const layerSecondAt = (axis: TimelineAxis, clip: Clip, position: number): JoinedSeconds =>
  axis.kind === 'output' ? position * clipSpeed(clip) : outputTimeAt(position, cutSpans(clip));

export function cutBorders(clip: Clip): JoinedSeconds[] {
  const borders = [0];
  for (const cut of cutSpans(clip)) borders.push(borders.at(-1)! + spanLength(cut));
  return borders;
}

/** Moves a layer's time inside its clip. The end nearest to a snapping point snaps to it. */
export function movedSpan(
  { from, to }: LayerSpan,
  by: number,
  length: JoinedSeconds,
  candidates: readonly number[],
  reach: number,
): { patch: LayerSpan; snapped: number | null } {
  const held = (move: number) => clamp(move, -from, Math.max(0, length - to));
  const [caught] = [from, to]
    .flatMap((edge) => {
      const at = nearestLine(edge + by, candidates, reach);
      return at !== null && held(at - edge) === at - edge ? { at, move: at - edge } : [];
    })
    .sort((one, other) => Math.abs(one.move - by) - Math.abs(other.move - by));
  const move = caught?.move ?? held(by);
  return {
    patch: { from: roundSeconds(from + move), to: roundSeconds(to + move) },
    snapped: caught?.at ?? null,
  };
}
