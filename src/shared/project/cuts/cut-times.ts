// The length and speed of cuts that are laid end to end.
import type { JoinedSeconds, PlayedSeconds, SourceSeconds } from '../../clocks.ts';
import { playedFromJoined } from '../../clocks.ts';
import { positiveOr, roundTo } from '../../numbers.ts';
import { type Clip, clipSpeed, isSpeed, roundSeconds, type Segment } from '../project-types.ts';

/**
 * A cut's own speed divided by the clip's, or 1 when the cut has none. Joined seconds are source seconds divided by
 * this rate.
 */
export function cutRate(segment: Pick<Segment, 'speed'>, speedOfClip: number): number {
  return isSpeed(segment.speed) ? roundTo(segment.speed / speedOfClip, 6) : 1;
}

/** The length of all cuts laid end to end, before the clip's speed. Layers and subtitles use this clock. */
export function joinedLength(clip: Clip): JoinedSeconds {
  const speed = clipSpeed(clip);
  return clip.segments.reduce((sum, segment) => sum + cutLength(segment, speed), 0);
}

export function cutLength(segment: Segment, speedOfClip: number): JoinedSeconds {
  return (segment.sourceEnd - segment.sourceStart) / cutRate(segment, speedOfClip);
}

/** How long the clip plays at its speed. */
export function playedLength(clip: Clip): PlayedSeconds {
  return playedFromJoined(joinedLength(clip), clipSpeed(clip));
}

/** A stretch of the source that the render keeps. */
export interface KeptSpan {
  sourceStart: SourceSeconds;
  sourceEnd: SourceSeconds;
  rate?: number;
}

export interface CutSpan extends KeptSpan {
  id: string;
}

/** The cuts in playing order, each with its rate unless that is 1. */
export function cutSpans(clip: Clip): CutSpan[] {
  const speedOfClip = clipSpeed(clip);
  return clip.segments.map((segment) => {
    const { id, sourceStart, sourceEnd } = segment;
    const rate = cutRate(segment, speedOfClip);
    return { id, sourceStart, sourceEnd, ...(rate !== 1 && { rate }) };
  });
}

export function spanLength({ sourceStart, sourceEnd, rate }: KeptSpan): JoinedSeconds {
  return (sourceEnd - sourceStart) / positiveOr(rate, 1);
}

/**
 * Converts a moment of the source to the clock of the joined cuts. A moment that no cut shows gets the start of the cut
 * that comes next in the source, or the clip's end.
 */
export function outputTimeAt(time: SourceSeconds, spans: readonly KeptSpan[]): JoinedSeconds {
  let total = 0;
  let atEnd: JoinedSeconds | null = null;
  let next: { start: SourceSeconds; at: JoinedSeconds } | null = null;
  for (const span of spans) {
    const { sourceStart: start, sourceEnd: end, rate } = span;
    if (start <= time && time < end) return roundSeconds(total + (time - start) / positiveOr(rate, 1));
    if (start > time && (!next || start < next.start)) next = { start, at: total };
    total += spanLength(span);
    if (time === end) atEnd ??= total;
  }
  return roundSeconds(atEnd ?? next?.at ?? total);
}
