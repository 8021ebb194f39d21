// How long cuts last once they are laid end to end, and how fast each of them plays.
import type { JoinedSeconds, PlayedSeconds, SourceSeconds } from '../clocks.ts';
import { playedFromJoined } from '../clocks.ts';
import { positiveOr, roundTo } from '../numbers.ts';
import { type Clip, clipSpeed, isSpeed, roundSeconds, type Segment } from './project-types.ts';

/** A cut's own speed over the clip's; 1 when it has none. Joined seconds are source seconds divided by it. */
export function cutRate(segment: Pick<Segment, 'speed'>, speedOfClip: number): number {
  return isSpeed(segment.speed) ? roundTo(segment.speed / speedOfClip, 6) : 1;
}

/** The length of the cuts end to end, on which layers and subtitles lie. */
export function joinedLength(clip: Clip): JoinedSeconds {
  const speed = clipSpeed(clip);
  return clip.segments.reduce((sum, segment) => sum + cutLength(segment, speed), 0);
}

export function cutLength(segment: Segment, speedOfClip: number): JoinedSeconds {
  return (segment.sourceEnd - segment.sourceStart) / cutRate(segment, speedOfClip);
}

/** How long the clip plays. */
export function playedLength(clip: Clip): PlayedSeconds {
  return playedFromJoined(joinedLength(clip), clipSpeed(clip));
}

/** A stretch that the render keeps, as it reports it. */
export interface KeptSpan {
  sourceStart: SourceSeconds;
  sourceEnd: SourceSeconds;
  rate?: number;
}

export interface CutSpan extends KeptSpan {
  id: string;
}

/** The cuts in playing order, each with its rate when that isn't 1. */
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
 * Where a moment of the source lies on the joined cuts. One that no cut shows lies where the next cut of the source
 * begins, or at the very end.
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
