// Computes a drag on the timeline. The edge of a cut follows the pointer, snaps to nearby points, and reports why it
// stops.
import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp, positiveOr } from '#shared/numbers.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { KeptSpan } from '#shared/project/cuts/cut-times.ts';
import type { CommandOf } from '#shared/project/edit-commands.ts';
import { SNAP_MERGE_SECONDS } from '#shared/project/editor-limits.ts';
import {
  type Clip,
  roundSeconds,
  type Segment,
  type TranscriptSentence,
  type TranscriptWord,
} from '#shared/project/project-types.ts';
import { firstIndex } from '#shared/sorted.ts';
import { coveredStretches } from '../script/script-cuts.ts';
import { type EdgeBounds, MIN_CUT_SECONDS, type SourceRange } from './cut-commands.ts';

const SNAP_PX = 6;
const EDGE = 1e-9;
const STOP_TOLERANCE = 0.001;
const HINT_CHARS = 6;
const HINT_SLACK_SECONDS = 0.05;

export type Edge = 'start' | 'end';

/** The timeline's zoom. */
interface Zoom {
  pxPerSecond: number;
}

// ── Snapping ────────────────────────────────────────────────────────────────────────────────────────────

/** When two snap points lie together, the kind listed first is kept. */
const SNAP_KINDS = ['bookmark', 'sentence-start', 'sentence-end', 'cut', 'word'] as const;
export type SnapKind = (typeof SNAP_KINDS)[number];

export interface SnapCandidate {
  seconds: SourceSeconds;
  kind: SnapKind;
}

/** Returns all points that a cut's edge may snap to, in order of time. Computed once per drag. */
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

/**
 * Returns how far an edge may move. Where the bounds leave too little room, the cut keeps its shortest allowed length.
 */
function reachOf({ sourceStart, sourceEnd }: SourceRange, edge: Edge, { min, max }: EdgeBounds): EdgeBounds {
  if (edge === 'start') return { min, max: Math.min(sourceEnd - MIN_CUT_SECONDS, max) };
  const least = Math.max(sourceStart + MIN_CUT_SECONDS, min);
  return { min: least, max: Math.max(max, least) };
}

function trimEdge(
  cut: SourceRange,
  edge: Edge,
  deltaPx: number,
  zoom: Zoom,
  bounds: EdgeBounds,
): SourceRange {
  const delta = deltaPx / zoom.pxPerSecond;
  const reach = reachOf(cut, edge, bounds);
  const moved = clamp((edge === 'start' ? cut.sourceStart : cut.sourceEnd) + delta, reach.min, reach.max);
  return {
    sourceStart: roundSeconds(edge === 'start' ? moved : cut.sourceStart),
    sourceEnd: roundSeconds(edge === 'end' ? moved : cut.sourceEnd),
  };
}

export type StopReason = 'source-start' | 'source-end' | 'min' | 'neighbor';

export interface TrimAnswer extends SourceRange {
  snapped: SnapKind | null;
  /** Why the edge doesn't stand where the pointer is. */
  stop: StopReason | null;
}

interface TrimDragOptions {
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
  { snap = true, sourceSeconds }: TrimDragOptions = {},
): TrimAnswer {
  const current = edge === 'start' ? cut.sourceStart : cut.sourceEnd;
  const pointer = current + deltaPx / zoom.pxPerSecond;
  const reach = reachOf(cut, edge, bounds);
  const caught = snap ? nearestCandidate(candidates, pointer, SNAP_PX / zoom.pxPerSecond, reach) : null;
  const wanted = caught?.seconds ?? pointer;
  const range = trimEdge(cut, edge, (wanted - current) * zoom.pxPerSecond, zoom, bounds);

  const stop = stopReason(cut, edge, wanted, bounds, sourceSeconds);
  return { ...range, snapped: stop ? null : (caught?.kind ?? null), stop };
}

function stopReason(
  { sourceStart, sourceEnd }: SourceRange,
  edge: Edge,
  wanted: SourceSeconds,
  { min, max }: EdgeBounds,
  sourceSeconds = Number.POSITIVE_INFINITY,
): StopReason | null {
  if (edge === 'start') {
    const shortest = sourceEnd - MIN_CUT_SECONDS;
    if (wanted < min - STOP_TOLERANCE) return min <= STOP_TOLERANCE ? 'source-start' : 'neighbor';
    if (wanted > Math.min(shortest, max) + STOP_TOLERANCE) return shortest <= max ? 'min' : 'neighbor';
    return null;
  }
  const shortest = sourceStart + MIN_CUT_SECONDS;
  if (wanted > max + STOP_TOLERANCE) return max >= sourceSeconds - STOP_TOLERANCE ? 'source-end' : 'neighbor';
  if (wanted < Math.max(shortest, min) - STOP_TOLERANCE) return shortest >= min ? 'min' : 'neighbor';
  return null;
}

/** `source` shows each cut at its place in the source. `output` shows the cuts in a row, as the clip plays. */
export type TimelineView = 'source' | 'output';

/** Returns the limits for a cut's edges. In the source view an edge stops at the neighbouring cuts. */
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

/** Returns the edit for one pointer move, sent under `trimKey`. `cut` is the cut as it was before the drag. */
export function trimCommand(
  clip: Clip,
  cut: Segment,
  { sourceStart, sourceEnd }: SourceRange,
  view: TimelineView,
): CommandOf<'trim-segment'> {
  const overlaps = (other: SourceRange, range: SourceRange) =>
    other.sourceStart < range.sourceEnd && other.sourceEnd > range.sourceStart;
  // A cut that now overlaps another one is marked as a repeat. Without the mark the film would leave it out as a
  // duplicate.
  const repeats =
    view === 'output' &&
    (cut.repeat ||
      clip.segments.some(
        (other) =>
          other.id !== cut.id && !overlaps(other, cut) && overlaps(other, { sourceStart, sourceEnd }),
      ));
  return {
    type: 'trim-segment',
    clipId: clip.id,
    segmentId: cut.id,
    sourceStart,
    sourceEnd,
    ...(repeats && { repeat: true }),
  };
}

/** The word at the edge, shortened, to show beside the pointer. */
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

/** Whether two cuts have different looks, so that one can't replace both. */
export function cutLookDiffers(one: Segment, other: Segment): boolean {
  const lookOf = ({
    speed,
    focus,
    repeat,
    dualTop,
    frame,
    angle,
    layout,
    mirror,
    personBlur,
    faceZoom,
  }: Segment) => ({ speed, focus, repeat, dualTop, frame, angle, layout, mirror, personBlur, faceZoom });
  return !same(lookOf(one), lookOf(other));
}

/** Whether the stretches that the render kept still match the clip's cuts. */
export function spansFit(cuts: readonly KeptSpan[], spans: readonly KeptSpan[]): boolean {
  const covered = coveredStretches(cuts);
  const isShown = ({ sourceStart, sourceEnd }: KeptSpan) => {
    const middle = (sourceStart + sourceEnd) / 2;
    const stretch = covered[firstIndex(covered, ({ from }) => from > middle) - 1];
    return stretch !== undefined && middle < stretch.to;
  };
  return spans.length > 0 && spans.every(isShown);
}
