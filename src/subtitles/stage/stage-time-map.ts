/**
 * Converts between the source, which the stage plays, and the clip's body: the rendered cuts joined in playing order,
 * before the clip's speed. Subtitles are timed on the body. This module also decides how playback continues from cut to
 * cut. The order of the cuts counts, not their place in the source, since cuts can be moved and scenes used twice.
 */

import type { JoinedSeconds, SourceSeconds } from '#shared/clocks.ts';
import { finiteNumber } from '#shared/numbers.ts';
import type { PlanSegment } from '#shared/render/render-types.ts';
import { segmentRate } from '#timing/segment-speed.ts';

/** One cut on the stage. Its start belongs to it, its end to the next cut. */
export interface StageSpan {
  sourceStart: SourceSeconds;
  sourceEnd: SourceSeconds;
  outputStart: JoinedSeconds;
  outputEnd: JoinedSeconds;
  /** Source seconds for each second of the body; absent when it is 1. */
  rate?: number;
}

export interface StageTimeMap {
  /** The cuts in playing order. They cover the body without gaps. */
  spans: StageSpan[];
  /** The cut id of each span; null when it has none. */
  ids: (string | null)[];
  durationSeconds: JoinedSeconds;
  /** The clip's speed, for the page. This module doesn't apply it. */
  playbackSpeed: number;
}

/** What playback does next: go on, jump, or end. `spanIndex` is the cut that plays from now on. */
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

/** Seconds. Up to this far after a cut's end, playback has simply run over it. Further away, the user jumped there. */
const PASS_SECONDS = 0.75;
/**
 * Seconds. A cut that ends together with the file is left this early, because the player stops at the file's end and
 * couldn't continue.
 */
const FILE_END_LEAD = 0.15;
/** How often the stage reports its position, in seconds. */
const PLAYHEAD_TICK = 0.05;
/**
 * Seconds. When the next cut begins this close in the source, playback continues without a jump, which would interrupt
 * the sound.
 */
const JOIN_SECONDS = 0.3;
/** The same limit for `cutEndGuard`, which knows only the edges of cuts. */
const CUT_END_JOIN_SECONDS = 0.01;

// ---- Building ---------------------------------------------------------------------------------------------

type RenderedSegment = Partial<
  Pick<
    PlanSegment,
    'id' | 'startSeconds' | 'endSeconds' | 'durationSeconds' | 'sourceDurationSeconds' | 'rate' | 'speed'
  >
>;

/** Builds the map from the plan's cuts, because trimming pauses moves their edges. */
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
    const span = spanFrom(segment, map.durationSeconds, map.playbackSpeed);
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

function spanFrom(segment: RenderedSegment, outputStart: JoinedSeconds, clipSpeed: number): StageSpan {
  const sourceStart = Math.max(0, finiteNumber(segment.startSeconds) ?? 0);
  const rate = positive(segment.rate) ?? segmentRate(segment.speed, clipSpeed);
  const bodyLength = finiteNumber(segment.durationSeconds);
  const ownLength = finiteNumber(segment.sourceDurationSeconds);
  // Only a cut with its own speed has both lengths, that in the source and that on the body.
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

/** The cut that shows a source second. When several do, it is the first in playing order. */
export function spanAtSource(map: MaybeMap, seconds: SourceSeconds): StageSpan | null {
  return map?.spans[indexAtSource(map, seconds)] ?? null;
}

export function isInHole(map: MaybeMap, seconds: SourceSeconds): boolean {
  return spanAtSource(map, seconds) === null;
}

// ---- Playing ----------------------------------------------------------------------------------------------

/** The given second when a cut shows it, or else the start of the next cut in the source. */
export function nextKeptSource(map: MaybeMap, seconds: SourceSeconds): SourceSeconds | null {
  if (!isInHole(map, seconds)) return seconds;
  const later = (map?.spans ?? []).map((span) => span.sourceStart).filter((start) => start > seconds);
  return later.length > 0 ? Math.min(...later) : null;
}

/** Where playback continues after a cut; -1 gives the first cut. */
function nextSpanSource(map: MaybeMap, spanIndex: number): SpanStart | null {
  const next = map?.spans[spanIndex + 1];
  return next ? { sourceSeconds: next.sourceStart, spanIndex: spanIndex + 1 } : null;
}

interface PlayFacts {
  /** The cut that the user selected on the timeline. */
  prefer?: MaybeIndex;
  /** The length of the source file, when it is known. */
  fileEndSeconds?: SourceSeconds | null;
  /** The player's speed. */
  rate?: number;
}

/** What to do when the playhead reports its position. `spanIndex` is the cut that the stage believes to be playing. */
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
 * Makes playback leave a cut right before its end, so that no sound after it is heard. It is called more often than the
 * playhead reports. `lookahead` is in source seconds. Null means that there is nothing to do.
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
