// Decides where the cut tools may cut, which place is best, and why a cut is refused. The reasons are codes that the
// tools' tooltips and the command palette turn into words.
import type { PlayedSeconds, SourceSeconds } from '#shared/clocks.ts';
import { clamp } from '#shared/numbers.ts';
import { playedLength } from '#shared/project/cuts/cut-times.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import {
  type Clip,
  clipSpeed,
  cutKept,
  MIN_SEGMENT_SECONDS,
  roundSeconds,
  type Segment,
  type TranscriptSentence,
  type TranscriptWord,
} from '#shared/project/project-types.ts';
import { firstIndex } from '#shared/sorted.ts';
import { endsSentence } from '../script/speech.ts';

export const MIN_CUT_SECONDS = MIN_SEGMENT_SECONDS;
const EDGE = 1e-9;
/** A playhead within this distance of a cut's edge counts as standing on the edge. */
const ON_EDGE_SECONDS = 0.01;
/** The shortest silence between two words that counts as a pause. */
const PAUSE_SECONDS = 0.3;
/** A split moves by at most this much to reach a sentence end or a pause. */
const SENTENCE_WINDOW_SECONDS = 0.6;
const PAUSE_WINDOW_SECONDS = 0.4;
const WORD_WINDOW_SECONDS = 0.25;
/** Automatic cutting makes no part shorter than this. */
const SHORTEST_PART_SECONDS = 4;
const CHOICE_SECONDS = 4;
/** Length of a new cut made where nobody speaks. */
const NEW_CUT_SECONDS = 3;

export type SourceRange = Pick<Segment, 'sourceStart' | 'sourceEnd'>;
type Spoken = Pick<TranscriptWord, 'start' | 'end'>;

const ms = (seconds: number) => Math.round(seconds * 1000);
const middle = (before: Spoken, after: Spoken) => roundSeconds((before.end + after.start) / 2);

// ── Where speech leaves room for a cut ──────────────────────────────────────────────────────────────────

interface CutPoint {
  at: SourceSeconds;
  /** Quality of the place: 2 after a sentence, 1 in a pause. */
  rank: 1 | 2;
  /** Length of the silence at this place. */
  gap: number;
}

const isBetter = (one: CutPoint, other: CutPoint) =>
  one.rank > other.rank || (one.rank === other.rank && one.gap > other.gap);

/** Returns neighbouring items whose gap may lie inside the cut. The list must be in order of time. */
function pairsAround<Item extends Spoken>(items: readonly Item[], { sourceStart, sourceEnd }: SourceRange) {
  const from = Math.max(
    1,
    firstIndex(items, (item) => item.start >= sourceStart),
  );
  const to = Math.min(items.length, firstIndex(items, (item) => item.start >= sourceEnd) + 1);
  return items
    .slice(from, Math.max(from, to))
    .map((next, place) => [items[from + place - 1]!, next] as const);
}

/** Returns every place where a cut may be split, in order of time. */
export function cutCandidates(
  segment: SourceRange,
  words: readonly TranscriptWord[],
  sentences: readonly TranscriptSentence[],
): CutPoint[] {
  const points = new Map<SourceSeconds, CutPoint>();
  const add = (point: CutPoint) => {
    const { at } = point;
    const known = points.get(at);
    if (at <= segment.sourceStart || at >= segment.sourceEnd || (known && !isBetter(point, known))) return;
    points.set(at, point);
  };
  for (const [before, after] of pairsAround(sentences, segment)) {
    if (!endsSentence(before.text)) continue;
    add({ at: middle(before, after), rank: 2, gap: Math.max(0, roundSeconds(after.start - before.end)) });
  }
  for (const [before, after] of pairsAround(words, segment)) {
    const gap = roundSeconds(after.start - before.end);
    const inside = after.start >= segment.sourceStart && before.end <= segment.sourceEnd;
    if (inside && gap >= PAUSE_SECONDS) add({ at: middle(before, after), rank: 1, gap });
  }
  return [...points.values()].sort((one, other) => one.at - other.at);
}

/** Returns the place near a moment where a split disturbs the speech least. */
export function snapCutPoint(
  segment: SourceRange,
  time: SourceSeconds,
  words: readonly TranscriptWord[],
  sentences: readonly TranscriptSentence[],
): SourceSeconds {
  const near: SourceRange = {
    sourceStart: Math.max(segment.sourceStart, time - SENTENCE_WINDOW_SECONDS),
    sourceEnd: Math.min(segment.sourceEnd, time + SENTENCE_WINDOW_SECONDS),
  };
  const points = cutCandidates(near, words, sentences);
  const nearest = (places: SourceSeconds[], within: number) =>
    places
      .filter((at) => Math.abs(at - time) <= within + EDGE)
      .sort((one, other) => Math.abs(one - time) - Math.abs(other - time))[0];
  const ranked = (rank: number) => points.filter((point) => point.rank === rank).map(({ at }) => at);
  const between = pairsAround(words, near)
    .map(([before, after]) => middle(before, after))
    .filter((at) => at > segment.sourceStart && at < segment.sourceEnd);

  return (
    nearest(ranked(2), SENTENCE_WINDOW_SECONDS) ??
    nearest(ranked(1), PAUSE_WINDOW_SECONDS) ??
    nearest(between, WORD_WINDOW_SECONDS) ??
    time
  );
}

/** Divides a long cut into parts that end at sentence ends or pauses. */
export function autoCutPoints(segment: SourceRange, candidates: readonly CutPoint[]): SourceSeconds[] {
  const shortest = ms(SHORTEST_PART_SECONDS);
  const usable = candidates.filter(
    ({ at }) => ms(at) > ms(segment.sourceStart) && ms(segment.sourceEnd) - ms(at) >= shortest,
  );
  const points: SourceSeconds[] = [];
  let from = ms(segment.sourceStart);
  for (;;) {
    const first = firstIndex(usable, ({ at }) => ms(at) - from >= shortest);
    let chosen = usable[first];
    if (!chosen) return points;
    const latest = ms(chosen.at) + ms(CHOICE_SECONDS);
    for (const other of usable.slice(first + 1)) {
      if (ms(other.at) > latest) break;
      if (isBetter(other, chosen)) chosen = other;
    }
    points.push(chosen.at);
    from = ms(chosen.at);
  }
}

// ── What the tools may do at the playhead ─────────────────────────────────────────────────────────────────

export type CutRule = 'add-cut' | 'split-cut' | 'trim-before' | 'trim-after';
export type CutReason =
  | 'no-clip'
  | 'sentence-end'
  | 'source-end'
  | 'outside-cut'
  | 'cut-edge'
  | 'split-short'
  | 'at-start'
  | 'at-end'
  | 'too-short';

/**
 * Returns the cut that shows a moment of the source. When several do, the preferred cut wins, then the one that plays
 * first.
 */
export function cutAt(clip: Clip, time: SourceSeconds, preferred?: string | null): Segment | null {
  const holds = ({ sourceStart, sourceEnd }: Segment) => sourceStart <= time && time < sourceEnd;
  const inside = clip.segments.filter(holds);
  return (
    inside.find((segment) => segment.id === preferred) ??
    inside[0] ??
    clip.segments.find((segment) => segment.sourceEnd === time) ??
    null
  );
}

/** Returns where a new cut should end by default: after the sentence spoken at its start, or the next one. */
export function plannedCutEnd(
  time: SourceSeconds,
  sourceDuration: number,
  sentences: readonly Spoken[],
): SourceSeconds {
  const sentence = sentences[firstIndex(sentences, ({ end }) => end > time)];
  const end = sentence && sentence.start - time < NEW_CUT_SECONDS ? sentence.end : time + NEW_CUT_SECONDS;
  return roundSeconds(sourceDuration > 0 ? Math.min(end, sourceDuration) : end);
}

/** Returns why a tool can't be used at the playhead, or null when it can. */
export function cutRuleWhy(
  kind: CutRule,
  clip: Clip | null | undefined,
  playhead: SourceSeconds,
  sourceDuration: number,
  sentences: readonly TranscriptSentence[],
  preferred?: string | null,
): CutReason | null {
  if (!clip) return 'no-clip';
  if (kind === 'add-cut') {
    const end = plannedCutEnd(playhead, sourceDuration, sentences);
    if (cutKept(playhead, end)) return null;
    return sentences.some((sentence) => roundSeconds(sentence.end) === end) ? 'sentence-end' : 'source-end';
  }
  const cut = cutAt(clip, playhead, preferred);
  if (!cut) return 'outside-cut';
  const atStart = playhead - cut.sourceStart < ON_EDGE_SECONDS;
  const atEnd = cut.sourceEnd - playhead < ON_EDGE_SECONDS;
  const headKept = cutKept(cut.sourceStart, playhead);
  const tailKept = cutKept(playhead, cut.sourceEnd);
  if (kind === 'split-cut') {
    if (atStart || atEnd) return 'cut-edge';
    return headKept && tailKept ? null : 'split-short';
  }
  if (kind === 'trim-before') return atStart ? 'at-start' : tailKept ? null : 'too-short';
  return atEnd ? 'at-end' : headKept ? null : 'too-short';
}

// ── Moving edges ────────────────────────────────────────────────────────────────────────────────────────

export interface EdgeBounds {
  min: SourceSeconds;
  max: SourceSeconds;
}

/**
 * Moves one edge of a cut as close to a moment as allowed and returns the new range. Returns null when the edge can't
 * move there.
 */
export function trimEdgeTo(
  segment: SourceRange,
  edge: 'start' | 'end',
  wanted: SourceSeconds,
  sourceDuration = 0,
  bounds?: EdgeBounds | null,
): SourceRange | null {
  if (!Number.isFinite(wanted)) return null;
  const { sourceStart, sourceEnd } = segment;
  const held =
    edge === 'start' ? Math.max(wanted, bounds?.min ?? wanted) : Math.min(wanted, bounds?.max ?? wanted);
  const time = roundSeconds(held);
  const atStart = edge === 'start';
  if (!cutKept(sourceStart, sourceEnd) && (atStart ? time >= sourceStart : time <= sourceEnd)) return null;
  if (atStart ? time >= sourceEnd : time <= sourceStart) return null;
  const range = atStart
    ? { sourceStart: Math.min(time, roundSeconds(sourceEnd - MIN_CUT_SECONDS)), sourceEnd }
    : { sourceStart, sourceEnd: Math.max(time, roundSeconds(sourceStart + MIN_CUT_SECONDS)) };
  if (bounds && (ms(range.sourceStart) < ms(bounds.min) || ms(range.sourceEnd) > ms(bounds.max))) return null;
  if (sourceDuration > 0) {
    const inside = (seconds: number) => clamp(seconds, 0, sourceDuration);
    if (!cutKept(inside(range.sourceStart), inside(range.sourceEnd))) return null;
  }
  return range;
}

interface ClipTrim {
  commands: EditCommand[];
  why: 'locked' | 'empty' | 'too-long' | null;
}

/** Shortens a clip by this many played seconds at its start or end. */
export function trimClipBy(
  clip: Clip,
  edge: 'start' | 'end',
  seconds: PlayedSeconds,
  { locked = false } = {},
): ClipTrim {
  if (locked) return { commands: [], why: 'locked' };
  if (clip.segments.length === 0) return { commands: [], why: 'empty' };
  const tooLong: ClipTrim = { commands: [], why: 'too-long' };
  if (!(seconds > 0) || playedLength(clip) - seconds < MIN_CUT_SECONDS - EDGE) return tooLong;

  const speedOfClip = clipSpeed(clip);
  const clipId = clip.id;
  const commands: EditCommand[] = [];
  let rest: number = seconds;
  let left = clip.segments.length;
  for (const cut of edge === 'start' ? clip.segments : clip.segments.toReversed()) {
    if (rest <= 1e-6) break;
    const { id: segmentId, sourceStart, sourceEnd } = cut;
    const speed = cut.speed ?? speedOfClip;
    const length = (sourceEnd - sourceStart) / speed;
    const start = edge === 'start' ? roundSeconds(sourceStart + rest * speed) : sourceStart;
    const end = edge === 'end' ? roundSeconds(sourceEnd - rest * speed) : sourceEnd;
    const isWhole = length <= rest + 1e-6;
    if (isWhole || !cutKept(start, end)) {
      commands.push({ type: 'remove-segment', clipId, segmentId });
      left -= 1;
    } else {
      commands.push({ type: 'trim-segment', clipId, segmentId, sourceStart: start, sourceEnd: end });
    }
    rest = isWhole ? rest - length : 0;
  }
  return left > 0 ? { commands, why: null } : tooLong;
}
