// What a drag on the timeline does: the edge of a cut or of the whole clip follows the pointer, catches on what is near,
// and says why it stops.
import { joinedFromPlayed, type PlayedSeconds, type SourceSeconds } from '#shared/clocks.ts';
import { clamp, positiveOr } from '#shared/numbers.ts';
import { cutSpans, type KeptSpan, spanLength } from '#shared/project/cut-times.ts';
import type { CommandOf } from '#shared/project/edit-commands.ts';
import { SNAP_MERGE_SECONDS } from '#shared/project/editor-limits.ts';
import { same } from '#shared/project/fields.ts';
import {
  type Clip,
  clipSpeed,
  cutKept,
  roundSeconds,
  type Segment,
  type TranscriptSentence,
  type TranscriptWord,
} from '#shared/project/project-types.ts';
import { firstIndex } from '#shared/sorted.ts';
import type { Zoom } from '#ui/features/timeline/timeline-layout.ts';
import { type EdgeBounds, MIN_CUT_SECONDS, type SourceRange, snapCutPoint } from './cut-commands.ts';

const SNAP_PX = 6;
const EDGE = 1e-9;
const STOP_TOLERANCE = 0.001;
/** How far the clip's own edges can be dragged out in one go. */
const CLIP_EDGE_REACH_SECONDS = 30;
const HINT_CHARS = 6;
const HINT_SLACK_SECONDS = 0.05;

export type Edge = 'start' | 'end';

// ── Snapping ────────────────────────────────────────────────────────────────────────────────────────────

/** Of two that lie together the earlier kind stays. */
const SNAP_KINDS = ['bookmark', 'sentence-start', 'sentence-end', 'cut', 'word'] as const;
export type SnapKind = (typeof SNAP_KINDS)[number];

export interface SnapCandidate {
  seconds: SourceSeconds;
  kind: SnapKind;
}

/** Everything that the edge of a cut may catch on, in order of time. Gathered once for each drag. */
export function snapCandidates(
  sentences: readonly TranscriptSentence[],
  cuts: readonly (SourceRange & { id: string })[],
  trimmedId: string,
  { words = [], bookmarks = [] }: { words?: readonly TranscriptWord[]; bookmarks?: readonly number[] } = {},
): SnapCandidate[] {
  const all: SnapCandidate[] = [];
  const add = (kind: SnapKind, seconds: number) => {
    if (Number.isFinite(seconds)) all.push({ kind, seconds });
  };
  for (const { start, end } of sentences) {
    add('sentence-start', start);
    add('sentence-end', end);
  }
  for (const { id, sourceStart, sourceEnd } of cuts) {
    if (id === trimmedId) continue;
    add('cut', sourceStart);
    add('cut', sourceEnd);
  }
  for (const { start, end } of words) {
    add('word', start);
    add('word', end);
  }
  for (const seconds of bookmarks) add('bookmark', seconds);

  const merged: SnapCandidate[] = [];
  for (const candidate of all.sort((one, other) => one.seconds - other.seconds)) {
    const last = merged.at(-1);
    if (!last || candidate.seconds - last.seconds > SNAP_MERGE_SECONDS + EDGE) merged.push(candidate);
    else if (SNAP_KINDS.indexOf(candidate.kind) < SNAP_KINDS.indexOf(last.kind))
      merged[merged.length - 1] = candidate;
  }
  return merged;
}

function nearestCandidate(
  candidates: readonly SnapCandidate[],
  time: SourceSeconds,
  within: number,
  { min, max }: EdgeBounds,
): SnapCandidate | null {
  const from = Math.max(time - within, min) - EDGE;
  const to = Math.min(time + within, max) + EDGE;
  let best: SnapCandidate | null = null;
  for (let at = firstIndex(candidates, ({ seconds }) => seconds >= from); at < candidates.length; at++) {
    const candidate = candidates[at]!;
    if (candidate.seconds > to) break;
    if (!best || Math.abs(candidate.seconds - time) < Math.abs(best.seconds - time)) best = candidate;
  }
  return best;
}

// ── The edge of a cut ───────────────────────────────────────────────────────────────────────────────────

/** How far an edge may go. Where the bounds leave too little, the shortest length holds. */
function reachOf(
  { sourceStart, sourceEnd }: SourceRange,
  edge: Edge,
  { min, max }: EdgeBounds,
  shortest: number,
): EdgeBounds {
  if (edge === 'start') return { min, max: Math.min(sourceEnd - shortest, max) };
  const least = Math.max(sourceStart + shortest, min);
  return { min: least, max: Math.max(max, least) };
}

function trimEdge(
  cut: SourceRange,
  edge: Edge,
  deltaPx: number,
  zoom: Zoom,
  bounds: EdgeBounds,
  shortest = MIN_CUT_SECONDS,
): SourceRange {
  const delta = deltaPx / zoom.pxPerSecond;
  const reach = reachOf(cut, edge, bounds, shortest);
  const moved = clamp((edge === 'start' ? cut.sourceStart : cut.sourceEnd) + delta, reach.min, reach.max);
  return {
    sourceStart: roundSeconds(edge === 'start' ? moved : cut.sourceStart),
    sourceEnd: roundSeconds(edge === 'end' ? moved : cut.sourceEnd),
  };
}

export type StopReason = 'source-start' | 'source-end' | 'min' | 'neighbor';

export interface TrimAnswer extends SourceRange {
  snapped: SnapKind | null;
  /** Why the edge is not where the pointer is. */
  stop: StopReason | null;
}

interface TrimDragOptions {
  minLength?: number;
  snap?: boolean;
  sourceSeconds?: number;
}

export function dragTrimEdge(
  cut: SourceRange,
  edge: Edge,
  deltaPx: number,
  zoom: Zoom,
  bounds: EdgeBounds,
  candidates: readonly SnapCandidate[],
  { minLength = MIN_CUT_SECONDS, snap = true, sourceSeconds }: TrimDragOptions = {},
): TrimAnswer {
  const current = edge === 'start' ? cut.sourceStart : cut.sourceEnd;
  const pointer = current + deltaPx / zoom.pxPerSecond;
  const reach = reachOf(cut, edge, bounds, minLength);
  const caught = snap ? nearestCandidate(candidates, pointer, SNAP_PX / zoom.pxPerSecond, reach) : null;
  const wanted = caught?.seconds ?? pointer;
  const range = trimEdge(cut, edge, (wanted - current) * zoom.pxPerSecond, zoom, bounds, minLength);

  const stop = stopReason(cut, edge, wanted, bounds, minLength, sourceSeconds);
  return { ...range, snapped: stop ? null : (caught?.kind ?? null), stop };
}

function stopReason(
  { sourceStart, sourceEnd }: SourceRange,
  edge: Edge,
  wanted: SourceSeconds,
  { min, max }: EdgeBounds,
  minLength: number,
  sourceSeconds = Number.POSITIVE_INFINITY,
): StopReason | null {
  if (edge === 'start') {
    const shortest = sourceEnd - minLength;
    if (wanted < min - STOP_TOLERANCE) return min <= STOP_TOLERANCE ? 'source-start' : 'neighbor';
    if (wanted > Math.min(shortest, max) + STOP_TOLERANCE) return shortest <= max ? 'min' : 'neighbor';
    return null;
  }
  const shortest = sourceStart + minLength;
  if (wanted > max + STOP_TOLERANCE) return max >= sourceSeconds - STOP_TOLERANCE ? 'source-end' : 'neighbor';
  if (wanted < Math.max(shortest, min) - STOP_TOLERANCE) return shortest >= min ? 'min' : 'neighbor';
  return null;
}

/** `source`: each cut at its place in the source. `output`: one after the other, as the clip plays. */
export type TimelineView = 'source' | 'output';

/** Where a cut's edges may go. In the source view it stops at its neighbours. */
export function trimBounds(
  cuts: readonly (SourceRange & { id: string })[],
  cut: SourceRange & { id: string },
  view: TimelineView,
  sourceSeconds: number,
): EdgeBounds {
  const length = positiveOr(sourceSeconds, Number.POSITIVE_INFINITY);
  if (view === 'output') return { min: 0, max: length };
  const others = cuts.filter((other) => other.id !== cut.id);
  const before = others.map((other) => other.sourceEnd).filter((end) => end <= cut.sourceStart + EDGE);
  const after = others.map((other) => other.sourceStart).filter((start) => start >= cut.sourceEnd - EDGE);
  return { min: Math.max(0, ...before), max: Math.min(length, ...after) };
}

export const trimKey = (clipId: string, segmentId: string) => `trim-segment:${clipId}:${segmentId}`;

/** The edit of one pointer move, sent under `trimKey`. `cut` is the one from before the drag. */
export function trimCommand(
  clip: Clip,
  cut: Segment,
  { sourceStart, sourceEnd }: SourceRange,
  view: TimelineView,
): CommandOf<'trim-segment'> {
  const overlapsOther = (range: SourceRange) =>
    clip.segments.some(
      (other) =>
        other.id !== cut.id && other.sourceStart < range.sourceEnd && other.sourceEnd > range.sourceStart,
    );
  const repeats =
    view === 'output' && !cut.repeat && !overlapsOther(cut) && overlapsOther({ sourceStart, sourceEnd });
  return {
    type: 'trim-segment',
    clipId: clip.id,
    segmentId: cut.id,
    sourceStart,
    sourceEnd,
    ...(repeats && { repeat: true }),
  };
}

/** The word at the edge, cut short, to show beside the pointer. */
export function trimHintWord(
  words: readonly TranscriptWord[],
  edgeTime: SourceSeconds,
  edge: Edge,
  { sourceStart, sourceEnd }: SourceRange,
): string | null {
  const at = firstIndex(words, (word) => word.start >= edgeTime - HINT_SLACK_SECONDS);
  const word = words[edge === 'start' ? at : at - 1];
  if (!word || word.start < sourceStart || word.start >= sourceEnd) return null;
  const letters = Array.from(word.text.trim());
  if (letters.length === 0) return null;
  return edge === 'start'
    ? `${letters.slice(0, HINT_CHARS).join('')}…`
    : `…${letters.slice(-HINT_CHARS).join('')}`;
}

/** Whether two cuts would look different on the timeline. */
export function cutLookDiffers(one: Segment, other: Segment): boolean {
  const lookOf = ({ speed, focus, repeat, dualTop, frame }: Segment) => ({
    speed,
    focus,
    repeat,
    dualTop,
    frame,
  });
  return !same(lookOf(one), lookOf(other));
}

// ── The edges of the whole clip ─────────────────────────────────────────────────────────────────────────

/** The cut that holds the first or the last moment that a clip shows of its source. */
function outerCut(clip: Clip, edge: Edge): Segment | undefined {
  return clip.segments.reduce<Segment | undefined>((outer, cut) => {
    if (!outer) return cut;
    return (edge === 'start' ? cut.sourceStart < outer.sourceStart : cut.sourceEnd > outer.sourceEnd)
      ? cut
      : outer;
  }, undefined);
}

function clipEdgeBounds(
  clip: Clip,
  edge: Edge,
  sourceLength: number,
): (EdgeBounds & { segmentId: string }) | null {
  const cut = outerCut(clip, edge);
  if (!cut) return null;
  const { id: segmentId, sourceStart, sourceEnd } = cut;
  return edge === 'start'
    ? {
        segmentId,
        min: Math.max(0, sourceStart - CLIP_EDGE_REACH_SECONDS),
        max: Math.max(sourceStart, sourceEnd - MIN_CUT_SECONDS),
      }
    : {
        segmentId,
        min: Math.min(sourceEnd, sourceStart + MIN_CUT_SECONDS),
        max: Math.min(Math.max(sourceEnd, sourceLength), sourceEnd + CLIP_EDGE_REACH_SECONDS),
      };
}

/** Moves the start or the end of a clip near to a moment, to where nothing that is said is cut in half. */
export function clipEdgeTrim(
  clip: Clip,
  edge: Edge,
  wanted: SourceSeconds,
  { words, sentences }: { words: readonly TranscriptWord[]; sentences: readonly TranscriptSentence[] },
  sourceLength: number,
): CommandOf<'trim-segment'> | null {
  const bounds = clipEdgeBounds(clip, edge, sourceLength);
  const cut = outerCut(clip, edge);
  if (!Number.isFinite(wanted) || !bounds || !cut) return null;
  const rangeAt = (time: SourceSeconds): SourceRange =>
    edge === 'start'
      ? { sourceStart: roundSeconds(time), sourceEnd: cut.sourceEnd }
      : { sourceStart: cut.sourceStart, sourceEnd: roundSeconds(time) };
  const isKept = (range: SourceRange) => cutKept(range.sourceStart, range.sourceEnd);

  const held = clamp(wanted, bounds.min, bounds.max);
  const { at } = snapCutPoint({ sourceStart: 0, sourceEnd: sourceLength }, held, words, sentences);
  const isInside = at >= bounds.min - EDGE && at <= bounds.max + EDGE;
  const range = isInside && isKept(rangeAt(at)) ? rangeAt(at) : rangeAt(held);
  const isSame = range.sourceStart === cut.sourceStart && range.sourceEnd === cut.sourceEnd;
  return isKept(range) && !isSame
    ? { type: 'trim-segment', clipId: clip.id, segmentId: cut.id, ...range }
    : null;
}

// ── From the clip back to the source ────────────────────────────────────────────────────────────────────

/** Whether stretches that the render kept are those of the clip as it is now. */
export function spansFit(cuts: readonly KeptSpan[], spans: readonly KeptSpan[]): boolean {
  const meets = (one: KeptSpan) => (other: KeptSpan) => {
    const middle = (one.sourceStart + one.sourceEnd) / 2;
    return other.sourceStart <= middle && middle < other.sourceEnd;
  };
  return spans.length > 0 && spans.every((span) => cuts.some(meets(span)));
}

/** What of the source is seen after so many seconds of the clip; null when it shows nothing. */
export function sourceTimeAt(
  seconds: PlayedSeconds,
  clip: Clip,
  outputSpans: readonly KeptSpan[] = [],
): SourceSeconds | null {
  const cuts = cutSpans(clip);
  const spans = spansFit(cuts, outputSpans) ? outputSpans : cuts;
  let rest = Number.isFinite(seconds) ? joinedFromPlayed(Math.max(0, seconds), clipSpeed(clip)) : 0;
  for (const span of spans) {
    const length = spanLength(span);
    if (rest < length - 1e-6) return roundSeconds(span.sourceStart + rest * positiveOr(span.rate, 1));
    rest = Math.max(0, rest - length);
  }
  const last = spans.at(-1);
  return last ? roundSeconds(last.sourceEnd) : null;
}
