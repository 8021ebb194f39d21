// Finds stretches of the source for new cuts, and where in the clip they belong.
import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp, positiveOr } from '#shared/numbers.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { type Clip, cutKept, roundSeconds, type SourceSpan } from '#shared/project/project-types.ts';
import { firstIndex } from '#shared/sorted.ts';
import { cutRuleWhy, plannedCutEnd } from './cut-commands.ts';

/** A moment within this distance of a sentence belongs to it. */
const JOIN_SECONDS = 0.4;

/** Returns the parts of a stretch that no range covers, in order of time. */
export function gapsIn({ start, end }: SourceSpan, taken: readonly SourceSpan[]): SourceSpan[] {
  const gaps: SourceSpan[] = [];
  let cursor = start;
  for (const range of taken.toSorted((one, other) => one.start - other.start)) {
    if (range.end <= cursor || range.start >= end) continue;
    if (range.start > cursor) gaps.push({ start: roundSeconds(cursor), end: roundSeconds(range.start) });
    cursor = range.end;
  }
  if (cursor < end) gaps.push({ start: roundSeconds(cursor), end: roundSeconds(end) });
  return gaps;
}

const rangesOf = (clip: Clip) =>
  clip.segments.map(({ sourceStart, sourceEnd }) => ({ start: sourceStart, end: sourceEnd }));

export type CutPlace =
  | { kind: 'end' }
  /** The new cut goes inside an existing cut, which is split there. */
  | { kind: 'at'; segmentId: string; atSeconds: SourceSeconds }
  | { kind: 'after'; segmentId: string };

/** Adds a stretch of the source to a clip. */
export function addCutCommands(
  clip: Clip,
  { start, end }: SourceSpan,
  place: CutPlace,
  newId: () => string,
): EditCommand[] {
  if (!cutKept(start, end)) return [];
  const clipId = clip.id;
  const index =
    place.kind === 'end'
      ? clip.segments.length - 1
      : clip.segments.findIndex((cut) => cut.id === place.segmentId);
  const neighbour = clip.segments[index];
  const segmentId = newId();
  const repeats = clip.segments.some((cut) => cut.sourceStart < end && cut.sourceEnd > start);
  const add: EditCommand = {
    type: 'add-segment',
    clipId,
    segmentId,
    sourceStart: start,
    sourceEnd: end,
    ...(repeats && { repeat: true }),
  };
  if (place.kind === 'end' || !neighbour) return [add];
  const move: EditCommand = { type: 'move-segment', clipId, segmentId, toIndex: index + 1 };
  const only = { ...clip, segments: [neighbour] };
  if (place.kind === 'at' && cutRuleWhy('split-cut', only, place.atSeconds, 0, []) === null) {
    const split: EditCommand = {
      type: 'split-segment',
      clipId,
      segmentId: neighbour.id,
      atSourceSeconds: place.atSeconds,
      newSegmentId: newId(),
    };
    return [split, add, move];
  }
  return index === clip.segments.length - 1 ? [add] : [add, move];
}

interface FlaggedRange extends SourceSpan {
  /** The moment around which this range was found. */
  flag?: SourceSeconds;
}

/** The stretch of speech around a moment that makes a good cut. */
export function sentenceRangeAt(
  moment: SourceSeconds,
  sentences: readonly SourceSpan[],
  sourceDuration: SourceSeconds,
): FlaggedRange | null {
  const after = firstIndex(sentences, ({ start }) => start > moment);
  const current = sentences[after - 1];
  const next = sentences[after];
  const planned = plannedCutEnd(moment, sourceDuration, sentences);
  let start = moment;
  let end: SourceSeconds = planned;
  if (current && moment <= current.end + JOIN_SECONDS) start = current.start;
  if (next && next.start <= moment + JOIN_SECONDS) end = next.end;
  else if (current && moment < current.end) end = current.end;
  if (!cutKept(start, end)) end = Math.max(end, planned);
  const limit = positiveOr(sourceDuration, Number.POSITIVE_INFINITY);
  const held = (time: number) => roundSeconds(clamp(time, 0, limit));
  const range = { start: held(start), end: held(end), flag: moment };
  return cutKept(range.start, range.end) ? range : null;
}

/** Returns the part of a range, around its moment, that the clip doesn't show yet. */
export function freePartAround(clip: Clip, range: FlaggedRange): FlaggedRange | null {
  const { flag = range.start } = range;
  const parts = gapsIn(range, rangesOf(clip)).filter((part) => cutKept(part.start, part.end));
  const part =
    parts.find(({ start, end }) => start <= flag && flag < end) ??
    parts.find(({ start }) => start > flag) ??
    parts.at(-1);
  return part ? { ...part, flag } : null;
}
