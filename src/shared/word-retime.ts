// Word times that were measured after the fact. Cuts follow their words, unless the user moved an edge, and
// captions follow the cuts.
import { wordsBetween } from './caption-builder.ts';
import type { SourceSeconds } from './clocks.ts';
import type { AlignedWord, CommandOf } from './edit-commands.ts';
import { coverHandCaptions } from './hand-captions.ts';
import {
  type Clip,
  cutKept,
  type Project,
  roundSeconds,
  type Segment,
  type Transcript,
  type TranscriptWord,
  type WordRange,
} from './project-types.ts';
import { buildSegment } from './segment-builder.ts';
import { firstIndex } from './sorted.ts';

const MIN_CONFIDENCE = 0.6;
const MAX_SHIFT_SECONDS = 3;
/** The air a cut leaves before its first and after its last word, where the neighbours leave room. */
const MAX_LEAD_SECONDS = 0.15;
const MAX_TAIL_SECONDS = 0.25;
const SHORTEST_WORD_SECONDS = 0.01;

const letters = (text: string) =>
  text
    .normalize('NFC')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '');

/** The start that was measured for a word, when it can be trusted. */
export function acceptAlignedStart(
  word: TranscriptWord,
  aligned: AlignedWord | undefined,
  { minConfidence = MIN_CONFIDENCE, maxShiftSeconds = MAX_SHIFT_SECONDS } = {},
): SourceSeconds | null {
  if (!aligned || letters(aligned.text) !== letters(word.text) || aligned.unknownChars) return null;
  const { start, confidence, alignedChars } = aligned;
  if (start === null || !Number.isFinite(start) || confidence === null || !(confidence >= minConfidence))
    return null;
  if (alignedChars !== undefined) {
    const [matched, all] = alignedChars.split('/');
    if (matched !== all) return null;
  }
  return Math.abs(start - word.start) <= maxShiftSeconds + 1e-9 ? start : null;
}

/** The range of a cut around some words, with half of the pause on each side up to a little air. */
export function cutBoundsAround(
  words: readonly TranscriptWord[],
  { from, to }: WordRange,
  sourceLength = 0,
): [SourceSeconds, SourceSeconds] {
  const first = words[from]!;
  const last = words[to]!;
  const before = Math.max(0, first.start - (words[from - 1]?.end ?? 0)) / 2;
  const next = words[to + 1];
  const after = next ? Math.max(0, next.start - last.end) / 2 : MAX_TAIL_SECONDS;
  const start = Math.max(0, first.start - Math.min(before, MAX_LEAD_SECONDS));
  const wanted = Math.min(
    last.end + Math.min(after, MAX_TAIL_SECONDS),
    next?.start ?? Number.POSITIVE_INFINITY,
  );
  const end = wanted > last.start ? wanted : last.start + SHORTEST_WORD_SECONDS;
  const limit = sourceLength > 0 ? sourceLength : Number.POSITIVE_INFINITY;
  return [roundSeconds(Math.min(start, limit)), roundSeconds(Math.min(end, limit))];
}

/** Word ranges in order, joined where they touch; what lies outside the words is gone. */
export function joinWordRanges(ranges: readonly WordRange[], wordCount: number): WordRange[] {
  const joined: WordRange[] = [];
  const usable = ranges.filter(({ from, to }) => from >= 0 && from <= to && to < wordCount);
  for (const { from, to } of usable.toSorted((one, other) => one.from - other.from)) {
    const last = joined.at(-1);
    if (last && from <= last.to + 1)
      joined[joined.length - 1] = { from: last.from, to: Math.max(last.to, to) };
    else joined.push({ from, to });
  }
  return joined;
}

const holds = (ranges: readonly WordRange[] | undefined, index: number) =>
  ranges?.some(({ from, to }) => from <= index && index <= to) ?? false;

export function precisionProject(project: Project, command: CommandOf<'precision-transcript'>): Project {
  const { transcript } = project;
  const ranges = joinWordRanges(command.ranges ?? [], command.wordCount);
  if (!transcript || transcript.words.length !== command.wordCount || ranges.length === 0) return project;

  const dealtWith = (known: WordRange[] = []) => joinWordRanges([...known, ...ranges], command.wordCount);
  const attempted =
    transcript.provider === 'gemini'
      ? { precisionAttemptedRanges: dealtWith(transcript.precisionAttemptedRanges) }
      : {};
  if (command.words.length === 0) return { ...project, transcript: { ...transcript, ...attempted } };

  const aligned = new Map(command.words.map((word) => [word.index, word]));
  const movable = (index: number) => holds(ranges, index) && !holds(transcript.exactRanges, index);
  const words = transcript.words.map((word) => {
    const start = movable(word.index) ? acceptAlignedStart(word, aligned.get(word.index)) : null;
    if (start === null || roundSeconds(start) === word.start) return word;
    return {
      ...word,
      start: roundSeconds(start),
      end: roundSeconds(Math.max(word.end, start + SHORTEST_WORD_SECONDS)),
    };
  });
  return followWords(project, transcript, {
    ...transcript,
    ...attempted,
    words: inOrder(words, movable),
    timing: 'aligned',
    precisionRanges: dealtWith(transcript.precisionRanges),
  });
}

/**
 * Words in the order in which they are said: none starts before the one before it, or sounds into the next. Only
 * the named ones move.
 */
function inOrder(words: readonly TranscriptWord[], movable: (index: number) => boolean): TranscriptWord[] {
  const starts = words.map((word) => word.start);
  for (let index = 1; index < starts.length; index++) {
    if (movable(index)) starts[index] = Math.max(starts[index]!, starts[index - 1]!);
  }
  for (let index = starts.length - 2; index >= 0; index--) {
    if (movable(index)) starts[index] = Math.min(starts[index]!, starts[index + 1]!);
  }
  return words.map((word, index) => {
    if (!movable(index)) return word;
    const start = starts[index]!;
    const end = Math.max(start, Math.min(word.end, starts[index + 1] ?? word.end));
    return start === word.start && end === word.end ? word : { ...word, start, end };
  });
}

/** Puts a transcript with other word times in place of the old one; only the cuts it touches change. */
function followWords(project: Project, before: Transcript, after: Transcript): Project {
  const changed = after.words.filter((word, index) => word !== before.words[index]);
  if (changed.length === 0) return { ...project, transcript: { ...after, words: before.words } };
  const sentences = after.sentences.map((sentence) => {
    const start = after.words[sentence.wordStart]!.start;
    const end = after.words[sentence.wordEnd]!.end;
    return sentence.start === start && sentence.end === end ? sentence : { ...sentence, start, end };
  });
  const transcript = { ...after, sentences };
  /** Whether a moved word was or is heard in the cut. */
  const isTouched = (heard: WordRange | null) => {
    const next = heard && changed[firstIndex(changed, (word) => word.index >= heard.from)];
    return next ? next.index <= heard.to : false;
  };

  const follow = (cut: Segment): Segment => {
    const spoken = wordsBetween(before.words, cut.sourceStart, cut.sourceEnd);
    const now = wordsBetween(after.words, cut.sourceStart, cut.sourceEnd);
    if (!isTouched(spoken) && !isTouched(now)) return cut;
    let range: [SourceSeconds, SourceSeconds] = [cut.sourceStart, cut.sourceEnd];
    if (spoken && !cut.boundaryEditedByUser) {
      const around = cutBoundsAround(after.words, spoken, project.source?.durationSeconds);
      const wanted = coverHandCaptions(cut, around, after.words, [spoken.from, spoken.to]);
      if (cutKept(...wanted)) range = wanted;
    }
    const { id, boundaryEditedByUser } = cut;
    return buildSegment(
      transcript,
      { id, boundaryEditedByUser, sourceStart: range[0], sourceEnd: range[1] },
      cut,
    );
  };
  const clips = project.clips.map((clip): Clip => {
    const segments = clip.segments.map(follow);
    return segments.every((cut, place) => cut === clip.segments[place]) ? clip : { ...clip, segments };
  });
  return { ...project, transcript, clips };
}
