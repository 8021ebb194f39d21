// How long cuts last once they are laid end to end, and how fast each of them plays.
import type { JoinedSeconds, PlayedSeconds, SourceSeconds } from './clocks.ts';
import { playedFromJoined } from './clocks.ts';
import { roundTo } from './numbers.ts';
import { type Clip, clipSpeed, isSpeed, type Segment } from './project-types.ts';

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

/** How fast a moment of the source plays. Spans know the pauses that were cut; without one the cuts decide. */
export function speedAtSource(clip: Clip | null, time: SourceSeconds, spans: KeptSpan[] = []): number {
  if (!clip) return 1;
  const speed = clipSpeed(clip);
  const holds = (range: KeptSpan) => range.sourceStart <= time && time < range.sourceEnd;
  const span = spans.find(holds);
  if (span) return span.rate !== undefined && span.rate > 0 ? roundTo(speed * span.rate, 6) : speed;
  return clip.segments.find(holds)?.speed ?? speed;
}
