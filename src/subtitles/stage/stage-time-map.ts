/**
 * Converts between the source, which the stage plays, and the body, on which the subtitles are timed: the rendered
 * cuts joined in playing order, before the clip's speed. It also tells how to play on from cut to cut. A moved cut and
 * a scene that is used twice play in their turn, so the order of the cuts counts, never that of the source.
 */

import type { JoinedSeconds, SourceSeconds } from '#shared/clocks.ts';
import { finiteNumber } from '#shared/numbers.ts';
import type { PlanSegment } from '#shared/render/render-types.ts';
import { segmentRate } from '#timing/segment-speed.ts';

/** A played cut. It holds its start and not its end. */
export interface StageSpan {
  sourceStart: SourceSeconds;
  sourceEnd: SourceSeconds;
  outputStart: JoinedSeconds;
  outputEnd: JoinedSeconds;
  /** Source seconds for each second of the body; absent when it is 1. */
  rate?: number;
}

export interface StageTimeMap {
  /** In playing order; together they cover the body without a gap. */
  spans: StageSpan[];
  /** Which cut each span shows; null when it has no id. */
  ids: (string | null)[];
  durationSeconds: JoinedSeconds;
  /** The clip's speed. Nothing here applies it. */
  playbackSpeed: number;
}

/** Nothing to do, a jump, or the end of the film. `spanIndex` is the span that plays from now on. */
type PlayStep =
  | { kind: 'stay'; spanIndex: number }
  | { kind: 'seek'; sourceSeconds: SourceSeconds; spanIndex: number }
  | { kind: 'end' };

interface SpanStart {
  sourceSeconds: SourceSeconds;
  spanIndex: number;
}

type MaybeMap = StageTimeMap | null | undefined;
type MaybeIndex = number | null | undefined;

/** So far past a cut's end, play has flowed over it; farther on, the user jumped there. */
const PASS_SECONDS = 0.75;
/** A cut that ends with the file is left early: the player stops by itself there and couldn't go on. */
const FILE_END_LEAD = 0.15;
/** How often the stage reports where it is. */
const PLAYHEAD_TICK = 0.05;
/** Play flows on into a cut that begins here: a jump would break the sound. */
const JOIN_SECONDS = 0.3;
/** The same for the guard, which looks at the cuts' edges alone. */
const CUT_END_JOIN_SECONDS = 0.01;

// ---- Building ---------------------------------------------------------------------------------------------

type RenderedSegment = Partial<
  Pick<
    PlanSegment,
    'id' | 'startSeconds' | 'endSeconds' | 'durationSeconds' | 'sourceDurationSeconds' | 'rate' | 'speed'
  >
>;

/** From the cuts that the plan really made: trimming pauses moves their edges. */
export function buildStageTimeMap(plan: {
  renderedSegments?: readonly RenderedSegment[];
  playbackSpeed?: number;
}): StageTimeMap {
  const map: StageTimeMap = {
    spans: [],
    ids: [],
    durationSeconds: 0,
    playbackSpeed: positive(plan.playbackSpeed) ?? 1,
  };
  for (const segment of plan.renderedSegments ?? []) {
    const span = spanFrom(segment, map.durationSeconds, plan.playbackSpeed);
    if (!(span.outputEnd > span.outputStart)) continue;
    map.spans.push(span);
    map.ids.push(segment.id || null);
    map.durationSeconds = span.outputEnd;
  }
  return map;
}

const positive = (value: unknown) => {
  const number = finiteNumber(value);
  return number !== null && number > 0 ? number : null;
};

function spanFrom(segment: RenderedSegment, outputStart: JoinedSeconds, clipSpeed: unknown): StageSpan {
  const sourceStart = Math.max(0, finiteNumber(segment.startSeconds) ?? 0);
  const rate = positive(segment.rate) ?? segmentRate(segment.speed, clipSpeed);
  const bodyLength = finiteNumber(segment.durationSeconds);
  const ownLength = finiteNumber(segment.sourceDurationSeconds);
  // Only a cut with a rate tells both of its lengths.
  const hasBoth = ownLength !== null && ownLength >= 0;
  const length = hasBoth
    ? ownLength
    : (positive(bodyLength) ?? Math.max(0, (finiteNumber(segment.endSeconds) ?? sourceStart) - sourceStart));
  return {
    sourceStart,
    sourceEnd: sourceStart + length,
    outputStart,
    outputEnd: outputStart + (hasBoth && bodyLength !== null ? bodyLength : length / rate),
    ...(rate !== 1 && { rate }),
  };
}

// ---- Converting -------------------------------------------------------------------------------------------

const holds = ({ sourceStart, sourceEnd }: StageSpan, seconds: SourceSeconds) =>
  sourceStart <= seconds && seconds < sourceEnd;

const indexAtSource = (map: MaybeMap, seconds: SourceSeconds) =>
  map?.spans.findIndex((span) => holds(span, seconds)) ?? -1;

/** The first one that is played, when the source second is shown more than once. */
export function spanAtSource(map: MaybeMap, seconds: SourceSeconds): StageSpan | null {
  return map?.spans[indexAtSource(map, seconds)] ?? null;
}

export function isInHole(map: MaybeMap, seconds: SourceSeconds): boolean {
  return spanAtSource(map, seconds) === null;
}

// ---- Playing ----------------------------------------------------------------------------------------------

/** The second itself when a cut shows it, else where the next cut of the source begins. */
export function nextKeptSource(map: MaybeMap, seconds: SourceSeconds): SourceSeconds | null {
  if (!isInHole(map, seconds)) return seconds;
  const later = (map?.spans ?? []).map((span) => span.sourceStart).filter((start) => start > seconds);
  return later.length > 0 ? Math.min(...later) : null;
}

/** Where play goes on after a span; after -1 that is the first one. */
function nextSpanSource(map: MaybeMap, spanIndex: number): SpanStart | null {
  const next = map?.spans[spanIndex + 1];
  return next ? { sourceSeconds: next.sourceStart, spanIndex: spanIndex + 1 } : null;
}

interface PlayFacts {
  /** The span that the user picked on the timeline. */
  prefer?: MaybeIndex;
  /** The length of the source file, when it is known. */
  fileEndSeconds?: SourceSeconds | null;
  /** How fast the player plays. */
  rate?: number;
}

/** What to do at a report of the playhead. `spanIndex` is the span that the stage believes to be playing. */
export function playOrderStep(
  map: MaybeMap,
  sourceSeconds: SourceSeconds,
  spanIndex: MaybeIndex,
  { prefer, fileEndSeconds, rate }: PlayFacts = {},
): PlayStep {
  if (!map?.spans.length || !Number.isFinite(sourceSeconds)) return { kind: 'end' };
  const current = map.spans[spanIndex ?? -1];
  if (current) {
    const index = spanIndex!;
    const next = nextSpanSource(map, index);
    const lead = Math.max(FILE_END_LEAD, 3 * PLAYHEAD_TICK * (positive(rate) ?? 1));
    const endsWithFile = fileEndSeconds != null && current.sourceEnd >= fileEndSeconds - lead;
    if (next && endsWithFile && sourceSeconds >= current.sourceEnd - lead) return { kind: 'seek', ...next };
    if (holds(current, sourceSeconds)) return { kind: 'stay', spanIndex: index };

    const past = sourceSeconds - current.sourceEnd;
    if (past >= 0 && past < PASS_SECONDS) {
      if (!next) return { kind: 'end' };
      const isThere =
        holds(map.spans[next.spanIndex]!, sourceSeconds) && sourceSeconds - next.sourceSeconds < JOIN_SECONDS;
      return isThere ? { kind: 'stay', spanIndex: next.spanIndex } : { kind: 'seek', ...next };
    }
  }

  const picked = map.spans[prefer ?? -1];
  if (picked && holds(picked, sourceSeconds)) return { kind: 'stay', spanIndex: prefer! };
  const shown = indexAtSource(map, sourceSeconds);
  if (shown >= 0) return { kind: 'stay', spanIndex: shown };
  const kept = nextKeptSource(map, sourceSeconds);
  if (kept === null) return { kind: 'end' };
  return {
    kind: 'seek',
    sourceSeconds: kept,
    spanIndex: map.spans.findIndex((span) => span.sourceStart === kept),
  };
}

/**
 * Asked more often than the playhead is reported, so that play leaves a cut right before its end and none of the
 * sound behind it is heard. `lookahead` is in source seconds. Null: nothing to do.
 */
export function cutEndGuard(
  map: MaybeMap,
  sourceSeconds: SourceSeconds,
  spanIndex: MaybeIndex,
  lookahead = 0,
): Exclude<PlayStep, { kind: 'stay' }> | null {
  if (!map || !Number.isFinite(sourceSeconds)) return null;
  const index = map.spans[spanIndex ?? -1] ? spanIndex! : indexAtSource(map, sourceSeconds);
  const current = map.spans[index];
  if (!current || sourceSeconds < current.sourceStart) return null;
  const past = sourceSeconds - current.sourceEnd;
  if (past < -Math.max(0, lookahead) || past >= PASS_SECONDS) return null;
  const next = nextSpanSource(map, index);
  if (!next) return { kind: 'end' };
  const touches = Math.abs(next.sourceSeconds - current.sourceEnd) <= CUT_END_JOIN_SECONDS;
  return touches ? null : { kind: 'seek', ...next };
}
