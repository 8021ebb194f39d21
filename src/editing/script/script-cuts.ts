// Pauses between words, and what cutting a stretch of the source out of a clip leaves of its cuts. Works on light copies
// of the cuts, so that hundreds of cuts can be tried before one edit is made.
import type { SourceSeconds } from '#shared/clocks.ts';
import type { CutSpan, KeptSpan } from '#shared/project/cut-times.ts';
import type { CommandOf } from '#shared/project/edit-commands.ts';
import {
  MIN_SEGMENT_SECONDS,
  roundSeconds,
  type Segment,
  type TranscriptWord,
  type WordRange,
} from '#shared/project/project-types.ts';
import { partsAround } from '#shared/project/segment-builder.ts';
import { firstIndex } from '#shared/sorted.ts';

/** Cuts that lie this near together leave nothing out. */
const TOUCH_SECONDS = 0.001;

export interface SourceStretch {
  from: SourceSeconds;
  to: SourceSeconds;
}

/** A stretch of the source that the clip leaves out, with the cuts that it lies between. */
export interface ScriptGap extends SourceStretch {
  words: WordRange;
  before: Segment | null;
  after: Segment | null;
}

/** A stretch of the source that cuts show without a hole. */
interface Covered<Cut> extends SourceStretch {
  cuts: Cut[];
}

/** In order, and apart from each other. */
export function coveredStretches<Cut extends KeptSpan>(cuts: readonly Cut[]): Covered<Cut>[] {
  const covered: Covered<Cut>[] = [];
  for (const cut of cuts.toSorted((one, other) => one.sourceStart - other.sourceStart)) {
    const last = covered.at(-1);
    if (last && cut.sourceStart <= last.to + TOUCH_SECONDS) {
      last.to = Math.max(last.to, cut.sourceEnd);
      last.cuts.push(cut);
    } else covered.push({ from: cut.sourceStart, to: cut.sourceEnd, cuts: [cut] });
  }
  return covered;
}

/** Whether a word starts in a stretch; words are in the order in which they start. */
export function hasWordIn(
  words: readonly Pick<TranscriptWord, 'start'>[],
  { from, to }: SourceStretch,
): boolean {
  const next = words[firstIndex(words, (word) => word.start >= from)];
  return next !== undefined && next.start < to;
}

interface WordPause {
  /** From the end of the word before to the start of the next. */
  seconds: number;
  /** The clip leaves it out already. */
  cut: boolean;
  /** What cutting it takes out. */
  range: SourceStretch;
}

/** The pauses between words that the clip shows, by the word before each. */
export function wordPauses(
  words: readonly TranscriptWord[],
  cuts: readonly CutSpan[],
  { minSeconds = 0.5, sideKeepSeconds = 0.1 } = {},
): Map<number, WordPause> {
  const pauses = new Map<number, WordPause>();
  const covered = coveredStretches(cuts);
  for (const [place, stretch] of covered.entries()) {
    const next = covered[place + 1];
    const to = firstIndex(words, (word) => word.start >= stretch.to);
    for (let at = firstIndex(words, (word) => word.start >= stretch.from); at < to; at++) {
      const word = words[at]!;
      const after = words[at + 1];
      if (!after) break;
      const seconds = roundSeconds(after.start - word.end);
      if (seconds < minSeconds - 1e-9) continue;
      if (after.start < stretch.to) {
        const range = {
          from: roundSeconds(word.end + sideKeepSeconds),
          to: roundSeconds(after.start - sideKeepSeconds),
        };
        if (!stretch.cuts.some((cut) => leavesSliver(cut, range, words)))
          pauses.set(word.index, { seconds, cut: false, range });
      } else if (
        next &&
        next.from > word.end &&
        covered.some(({ from, to }) => from <= after.start && after.start < to)
      ) {
        pauses.set(word.index, { seconds, cut: true, range: { from: word.end, to: after.start } });
      }
    }
  }
  return pauses;
}

/** Whether a cut would be left with a part that is too short to stay, though somebody speaks in it. */
function leavesSliver(
  { sourceStart, sourceEnd }: CutSpan,
  range: SourceStretch,
  words: readonly TranscriptWord[],
): boolean {
  if (sourceEnd <= range.from || sourceStart >= range.to) return false;
  return [
    { from: sourceStart, to: range.from },
    { from: range.to, to: sourceEnd },
  ].some(({ from, to }) => {
    const length = to - from;
    if (length <= TOUCH_SECONDS || length >= MIN_SEGMENT_SECONDS) return false;
    return hasWordIn(words, { from: from - TOUCH_SECONDS, to: to - TOUCH_SECONDS });
  });
}

// ── Cutting a stretch out ───────────────────────────────────────────────────────────────────────────────

type Deletion = CommandOf<'delete-word-range'>;

/** Takes a stretch of the source out of one cut; null when the cut doesn't show it. */
export function deletionOf(
  clipId: string,
  cut: CutSpan,
  range: SourceStretch,
  newId: () => string,
): Deletion | null {
  const from = roundSeconds(Math.max(range.from, cut.sourceStart));
  const to = roundSeconds(Math.min(range.to, cut.sourceEnd));
  if (from >= to) return null;
  const ids = { clipId, segmentId: cut.id, newSegmentId: newId() };
  return { type: 'delete-word-range', ...ids, fromSourceSeconds: from, toSourceSeconds: to };
}

/** The cuts after a deletion, by the rule that the edit itself goes by; the very list when it names none of them. */
export function simulateDeleteWordRange(
  cuts: readonly CutSpan[],
  { segmentId, fromSourceSeconds, toSourceSeconds, newSegmentId }: Deletion,
): readonly CutSpan[] {
  const place = cuts.findIndex((cut) => cut.id === segmentId);
  const cut = cuts[place];
  if (!cut) return cuts;
  const from = Math.max(cut.sourceStart, roundSeconds(fromSourceSeconds));
  const to = Math.min(cut.sourceEnd, roundSeconds(toSourceSeconds));
  if (from >= to) return cuts;
  const { head, tail } = partsAround(cut, from, to);
  const parts: CutSpan[] = [];
  if (head) parts.push({ ...cut, sourceStart: head[0], sourceEnd: head[1] });
  if (tail)
    parts.push({ ...cut, id: head ? newSegmentId : cut.id, sourceStart: tail[0], sourceEnd: tail[1] });
  return cuts.toSpliced(place, 1, ...parts);
}
