// Converts times between the clocks of source, clip and timeline.
import type { JoinedSeconds, SourceSeconds } from '#shared/clocks.ts';
import { clamp, positiveOr } from '#shared/numbers.ts';
import { cutSpans, type KeptSpan, spanLength } from '#shared/project/cuts/cut-times.ts';
import { type Clip, clipSpeed, roundSeconds } from '#shared/project/project-types.ts';
import type { TimelineView } from './trim-drag.ts';

/** Converts a source time to a time on the joined cuts. A time that no cut shows becomes the nearest edge of a cut. */
export function sourceToPlayed(time: SourceSeconds, cuts: readonly KeptSpan[]): JoinedSeconds {
  if (!Number.isFinite(time)) return 0;
  let total = 0;
  let nearest = { distance: Number.POSITIVE_INFINITY, at: 0 };
  for (const cut of cuts) {
    const { sourceStart, sourceEnd, rate } = cut;
    if (sourceStart <= time && time < sourceEnd)
      return roundSeconds(total + (time - sourceStart) / positiveOr(rate, 1));
    const edges: [number, JoinedSeconds][] = [
      [sourceStart, total],
      [sourceEnd, total + spanLength(cut)],
    ];
    for (const [edge, at] of edges) {
      const distance = Math.abs(edge - time);
      if (distance < nearest.distance || (distance === nearest.distance && edge > time))
        nearest = { distance, at };
    }
    total += spanLength(cut);
  }
  return roundSeconds(nearest.at);
}

export interface AxisSpan extends SourceSpanOfCut {
  axisStart: number;
  axisEnd: number;
  /** Source seconds per second of the timeline's axis. */
  rate: number;
}
interface SourceSpanOfCut {
  segmentId: string;
  sourceStart: SourceSeconds;
  sourceEnd: SourceSeconds;
}

export interface TimelineAxis {
  kind: TimelineView;
  spans: AxisSpan[];
}

/** The timeline's ruler counts either seconds of the source or seconds of the clip as it plays. */
export function timelineAxis(clip: Clip, kind: TimelineView): TimelineAxis {
  const speed = clipSpeed(clip);
  let at = 0;
  const spans = cutSpans(clip).map(({ id, sourceStart, sourceEnd, rate = 1 }) => {
    const own = kind === 'source' ? 1 : speed * rate;
    const axisStart = kind === 'source' ? sourceStart : at;
    const axisEnd = axisStart + (sourceEnd - sourceStart) / own;
    at = axisEnd;
    return { segmentId: id, sourceStart, sourceEnd, axisStart, axisEnd, rate: own };
  });
  return { kind, spans };
}

export function axisToSource(
  { kind, spans }: TimelineAxis,
  position: number,
): { sourceSeconds: SourceSeconds; segmentId: string | null } {
  if (kind === 'source') {
    const cut = spans.find(({ sourceStart, sourceEnd }) => sourceStart <= position && position < sourceEnd);
    return { sourceSeconds: position, segmentId: cut?.segmentId ?? null };
  }
  const shown = spans.filter(({ axisStart, axisEnd }) => axisEnd > axisStart);
  const first = shown[0];
  const last = shown.at(-1);
  if (!first || !last) return { sourceSeconds: 0, segmentId: null };
  const held = clamp(position, first.axisStart, last.axisEnd);
  const span = shown.find(({ axisEnd }) => held < axisEnd) ?? last;
  const time = span.sourceStart + (held - span.axisStart) * span.rate;
  return { sourceSeconds: roundSeconds(Math.min(time, span.sourceEnd)), segmentId: span.segmentId };
}

/** The time isn't rounded, since a rounded start of a cut could fall into the cut before it. */
function positionIn(spans: readonly AxisSpan[], time: SourceSeconds): number | null {
  const span = spans.find(({ sourceStart, sourceEnd }) => sourceStart <= time && time < sourceEnd);
  return span ? span.axisStart + (time - span.sourceStart) / span.rate : null;
}

export function sourceToAxis(
  { kind, spans }: TimelineAxis,
  time: SourceSeconds,
  preferred?: string | null,
): number {
  if (kind === 'source') return time;
  const own = spans.filter((span) => span.segmentId === preferred);
  const inside = positionIn(own, time) ?? positionIn(spans, time);
  if (inside !== null) return inside;
  let nearest = { distance: Number.POSITIVE_INFINITY, at: 0 };
  for (const { sourceStart, sourceEnd, axisStart, axisEnd } of spans) {
    const isAhead = sourceStart > time;
    const distance = isAhead ? sourceStart - time : time - sourceEnd;
    if (distance < nearest.distance) nearest = { distance, at: isAhead ? axisStart : axisEnd };
  }
  return nearest.at;
}

interface MarkerLane {
  id: string;
  lane: number;
  /** True when the clip doesn't show this moment of the source. */
  outside: boolean;
}

export function markerLanes(
  markers: readonly { id: string; at: SourceSeconds }[],
  axis?: TimelineAxis | null,
): MarkerLane[] {
  return markers.map(({ id, at }) => {
    if (!axis || axis.kind === 'source') return { id, lane: at, outside: false };
    const inside = positionIn(axis.spans, at);
    if (inside !== null) return { id, lane: inside, outside: false };
    const next = axis.spans.find(({ sourceStart }) => sourceStart > at);
    return { id, lane: next?.axisStart ?? axis.spans.at(-1)?.axisEnd ?? 0, outside: true };
  });
}
