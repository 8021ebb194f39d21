// Finds pauses between words, and computes what remains of a clip's cuts when a stretch is cut out. It works on small
// copies of the cuts, so that hundreds of cuts can be tried before one edit is made.
import type { SourceSeconds } from '#shared/clocks.ts';
import { wordsBetween } from '#shared/project/captions/caption-builder.ts';
import type { CutSpan, KeptSpan } from '#shared/project/cuts/cut-times.ts';
import { partsAround } from '#shared/project/cuts/segment-builder.ts';
import type { CommandOf } from '#shared/project/edit-commands.ts';
import {
  MIN_SEGMENT_SECONDS,
  roundSeconds,
  type Segment,
  type TranscriptWord,
  type WordRange,
} from '#shared/project/project-types.ts';
import { firstIndex } from '#shared/sorted.ts';

/** Cuts closer together than this have no gap between them. */
const TOUCH_SECONDS = 0.001;

export interface SourceStretch {
  from: SourceSeconds;
  to: SourceSeconds;
}

/** A stretch of the source that the clip leaves out, with the cuts before and after it. */
export interface ScriptGap extends SourceStretch {
  words: WordRange;
  before: Segment | null;
  after: Segment | null;
}

/** A stretch of the source that the cuts show without a gap. */
interface Covered<Cut> extends SourceStretch {
  cuts: Cut[];
}

/** Returns the stretches in order of time. They never touch. */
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

/** Whether a word starts in a stretch. The words must be ordered by their start. */
export function hasWordIn(
  words: readonly Pick<TranscriptWord, 'start'>[],
  { from, to }: SourceStretch,
): boolean {
  const next = words[firstIndex(words, (word) => word.start >= from)];
  return next !== undefined && next.start < to;
}

/** Where the clip goes on from, or breaks off, in a pause. Null for a pause between two words that are both heard. */
type PauseEdge = 'start' | 'end' | null;

interface WordPause {
  /** Names the pause by the word before it, or by the one after it where a cut begins. */
  key: string;
  /** The pause as far as the clip shows it. */
  gap: SourceStretch;
  edge: PauseEdge;
  /** The word before the pause; undefined at the start of a cut. */
  word: TranscriptWord | undefined;
  /** The stretch to cut out. */
  range: SourceStretch;
}

export const pauseKeyAfter = (word: number) => String(word);
export const pauseKeyBefore = (word: number) => `<${word}`;

/** Returns the part of a pause to cut out. What stays of it stands beside the speech, so at an edge it is on one side. */
export function shortenedPause(
  { from, to }: SourceStretch,
  edge: PauseEdge,
  keepSeconds: number,
): SourceStretch {
  const kept = edge ? keepSeconds : keepSeconds / 2;
  return {
    from: edge === 'start' ? from : roundSeconds(from + kept),
    to: edge === 'end' ? to : roundSeconds(to - kept),
  };
}

/**
 * Returns the pauses that the clip shows, in order of time. A pause is as long as what is left of it, also where the
 * words beside it were cut out.
 */
export function wordPauses(
  words: readonly TranscriptWord[],
  cuts: readonly CutSpan[],
  { minSeconds = 0.5, keepSeconds = 0.2 } = {},
): WordPause[] {
  const pauses: WordPause[] = [];
  for (const stretch of coveredStretches(cuts)) {
    const heard = wordsBetween(words, stretch.from, stretch.to);
    // A cut without words is shown for its picture.
    if (!heard) continue;
    for (let next = heard.from; next <= heard.to + 1; next++) {
      const [word, after] = [words[next - 1], words[next]];
      const edge = next === heard.from ? 'start' : next > heard.to ? 'end' : null;
      const gap = {
        from: edge === 'start' ? Math.max(stretch.from, word?.end ?? 0) : word!.end,
        to: edge === 'end' ? stretch.to : after!.start,
      };
      if (roundSeconds(gap.to - gap.from) < minSeconds - 1e-9) continue;
      const range = shortenedPause(gap, edge, keepSeconds);
      if (stretch.cuts.some((cut) => leavesSliver(cut, range, words))) continue;
      const key = edge === 'start' ? pauseKeyBefore(after!.index) : pauseKeyAfter(word!.index);
      pauses.push({ key, gap, edge, word: edge === 'start' ? undefined : word, range });
    }
  }
  return pauses;
}

/** Whether a cut would keep a part that is too short to stay, although somebody speaks in it. */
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

/** Returns the command that removes a stretch of the source from one cut, or null when the cut doesn't show it. */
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

/**
 * Returns the cuts as they will be after a deletion, by the same rules as the edit. Returns the same array when the cut
 * isn't in it.
 */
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
