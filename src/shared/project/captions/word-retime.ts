// Applies word times that were measured after the transcription. Cuts follow their words unless the user moved an edge,
// and captions follow the cuts.

import type { SourceSeconds } from '../../clocks.ts';
import { lettersOf } from '../../letters.ts';
import { clamp } from '../../numbers.ts';
import { firstIndex } from '../../sorted.ts';
import { same } from '../checks/fields.ts';
import { buildSegment } from '../cuts/segment-builder.ts';
import type { AlignedWord, CommandOf, WordTiming } from '../edit-commands.ts';
import {
  type Clip,
  cutKept,
  type Project,
  roundSeconds,
  type ScratchScene,
  type Segment,
  type Transcript,
  type TranscriptWord,
  type WordRange,
} from '../project-types.ts';
import { wordsBetween } from './caption-builder.ts';
import { coverHandCaptions } from './hand-captions.ts';

/** Marks transcripts whose word times were measured by the best method of this version. */
export const RETIME_TIMING_VERSION = 2;

const MIN_CONFIDENCE = 0.6;
const MAX_SHIFT_SECONDS = 3;
/** The longest pause that a cut keeps before its first word, and after its last one. */
const MAX_LEAD_SECONDS = 0.15;
const MAX_TAIL_SECONDS = 0.25;
const SHORTEST_WORD_SECONDS = 0.01;
/** The least distance of words from the edges of a generated scene. */
const SCENE_LEAD_SECONDS = 0.05;
const SCENE_TAIL_SECONDS = 0.1;
const MAX_SCENES = 12;
/** The share of measured words whose text must equal the transcript's. Below it the times belong to another text. */
const SAME_WORDS_SHARE = 0.8;
const EDGE = 1e-9;

/** Whether the word times are estimates that a second transcription would improve. */
export function needsRetime({ provider, timing, timingVersion }: Transcript): boolean {
  if (provider === 'scribe' || timing === 'kept') return false;
  return timing !== 'aligned' || (timingVersion ?? RETIME_TIMING_VERSION) < RETIME_TIMING_VERSION;
}

// ── Word ranges ─────────────────────────────────────────────────────────────────────────────────────────

/** Sorts word ranges, joins those that touch, and drops what lies outside the transcript. */
export function joinWordRanges(ranges: readonly WordRange[], wordCount: number): WordRange[] {
  const joined: WordRange[] = [];
  const usable = ranges.filter(
    ({ from, to }) =>
      Number.isInteger(from) && Number.isInteger(to) && from >= 0 && from <= to && to < wordCount,
  );
  for (const { from, to } of usable.toSorted((one, other) => one.from - other.from)) {
    const last = joined.at(-1);
    if (last && from <= last.to + 1)
      joined[joined.length - 1] = { from: last.from, to: Math.max(last.to, to) };
    else joined.push({ from, to });
  }
  return joined;
}

/** The gaps between the given ranges, which must come from `joinWordRanges`. */
function rangesBetween(ranges: readonly WordRange[], wordCount: number): WordRange[] {
  const starts = [0, ...ranges.map(({ to }) => to + 1)];
  return starts
    .map((from, place) => ({ from, to: (ranges[place]?.from ?? wordCount) - 1 }))
    .filter(({ from, to }) => from <= to);
}

type Marks = Uint8Array;

/** Marks each word that lies in `ranges` but not in `without`. */
function marksOf(wordCount: number, ranges: readonly WordRange[], without: readonly WordRange[] = []): Marks {
  const marks = new Uint8Array(wordCount);
  for (const { from, to } of joinWordRanges(ranges, wordCount)) marks.fill(1, from, to + 1);
  for (const { from, to } of joinWordRanges(without, wordCount)) marks.fill(0, from, to + 1);
  return marks;
}

// ── Words at new times ──────────────────────────────────────────────────────────────────────────────────

/** The measured start of a word; null when it isn't reliable. */
function acceptAlignedStart(word: TranscriptWord, aligned: AlignedWord | undefined): SourceSeconds | null {
  if (!aligned || aligned.unknownChars) return null;
  if (aligned.text !== word.text && lettersOf(aligned.text) !== lettersOf(word.text)) return null;
  const { start, confidence, alignedChars } = aligned;
  if (start === null || !Number.isFinite(start) || confidence === null || !(confidence >= MIN_CONFIDENCE))
    return null;
  if (alignedChars !== undefined) {
    const [matched, all] = alignedChars.split('/');
    if (matched !== all) return null;
  }
  return Math.abs(start - word.start) <= MAX_SHIFT_SECONDS + EDGE ? start : null;
}

/** Whether the measured times belong to the words of this transcript. */
function timingsFit({ words }: Transcript, timings: unknown): timings is WordTiming[] {
  if (!Array.isArray(timings) || timings.length !== words.length) return false;
  let named = 0;
  let alike = 0;
  for (const [index, word] of words.entries()) {
    const timing: Partial<WordTiming> | null = timings[index];
    const { start, end, text } = timing ?? {};
    const usable = Number.isFinite(start) && Number.isFinite(end) && start! >= 0 && end! >= start!;
    if (timing?.index !== word.index || !usable) return false;
    if (text === undefined) continue;
    named += 1;
    if (text === word.text) alike += 1;
  }
  return alike >= named * SAME_WORDS_SHARE;
}

/** The scenes of a generated source. An invalid list counts as empty. */
function soundScenes(project: Project): ScratchScene[] {
  const scenes = project.source?.scratch?.scenes ?? [];
  const sound = scenes.every(
    ({ start, end }, place) =>
      Number.isFinite(start) &&
      Number.isFinite(end) &&
      start >= 0 &&
      end > start &&
      start >= (scenes[place - 1]?.end ?? 0) - 1e-6,
  );
  return sound && scenes.length <= MAX_SCENES ? scenes : [];
}

/** Keeps words inside their scene. In a generated source each sentence has its own. */
export function clampToScenes(project: Project, { words }: Transcript, timings: WordTiming[]): WordTiming[] {
  const scenes = soundScenes(project);
  if (scenes.length === 0) return timings;
  const held = timings.map((timing, index) => {
    const before = words[index]!.start;
    const scene = scenes.find(({ start, end }) => start <= before && before < end);
    if (!scene) return timing;
    const first = scene.start + SCENE_LEAD_SECONDS;
    const last = scene.end - SCENE_TAIL_SECONDS;
    if (last < first) return timing;
    const start = roundSeconds(clamp(timing.start, first, last));
    const end = roundSeconds(
      clamp(timing.end, start + SHORTEST_WORD_SECONDS, scene.end - SHORTEST_WORD_SECONDS),
    );
    return start === timing.start && end === timing.end ? timing : { ...timing, start, end };
  });
  return held.some((timing, index) => timing !== timings[index]) ? held : timings;
}

/**
 * Moves the marked words to new times and keeps the order of all words: none starts before the previous one or overlaps
 * the next. Unchanged words keep their records, and an unchanged list is returned itself.
 */
function wordsAt(
  words: TranscriptWord[],
  moves: Marks,
  timeOf: (word: TranscriptWord) => Pick<WordTiming, 'start' | 'end'> | null | undefined,
): TranscriptWord[] {
  const starts = words.map((word) => word.start);
  const ends = words.map((word) => word.end);
  for (const [index, word] of words.entries()) {
    const time = moves[index] ? timeOf(word) : null;
    if (!time) continue;
    starts[index] = roundSeconds(time.start);
    ends[index] = roundSeconds(time.end);
  }
  for (let index = 1; index < starts.length; index++) {
    if (moves[index]) starts[index] = Math.max(starts[index]!, starts[index - 1]!);
  }
  for (let index = starts.length - 2; index >= 0; index--) {
    if (moves[index]) starts[index] = Math.min(starts[index]!, starts[index + 1]!);
  }
  let changed = false;
  const moved = words.map((word, index) => {
    if (!moves[index]) return word;
    const start = starts[index]!;
    const end = Math.max(start, Math.min(ends[index]!, starts[index + 1] ?? ends[index]!));
    if (start === word.start && end === word.end) return word;
    changed = true;
    return { ...word, start, end };
  });
  return changed ? moved : words;
}

function applyTimingsInRanges(
  words: TranscriptWord[],
  timings: readonly WordTiming[],
  ranges: readonly WordRange[],
  without: readonly WordRange[] = [],
): TranscriptWord[] {
  return wordsAt(words, marksOf(words.length, ranges, without), (word) => timings[word.index]);
}

// ── The two ways in which times arrive ──────────────────────────────────────────────────────────────────

interface RetimeOptions {
  /** These times are for a part of the source, and arrived before those of the whole. */
  ahead?: boolean;
  onlyRanges?: readonly WordRange[];
  widenOnly?: boolean;
}

/** Takes over the word times of a second transcription; `timings` is null when that gave up. */
export function retimeProject(
  project: Project,
  timings: readonly WordTiming[] | null,
  { ahead = false, onlyRanges, widenOnly }: RetimeOptions = {},
): Project {
  const { transcript } = project;
  if (!transcript || transcript.provider === 'scribe') return project;
  const { retimeRanges, ...rest } = transcript;
  if (!timings) {
    return transcript.timing === 'kept'
      ? project
      : { ...project, transcript: { ...rest, timing: 'kept' as const } };
  }
  if (!timingsFit(transcript, timings)) return project;

  const measured = { ...rest, timing: 'aligned' as const, timingVersion: RETIME_TIMING_VERSION };
  const all = [{ from: 0, to: transcript.words.length - 1 }];
  let [next, ranges]: [Transcript, readonly WordRange[]] = [measured, all];
  if (ahead) {
    if (!needsRetime(transcript) && transcript.timing !== 'kept') return project;
    [next, ranges] = [transcript, onlyRanges ?? []];
  } else if (transcript.timing === 'aligned' && onlyRanges) {
    [next, ranges] = [transcript, onlyRanges];
  } else if (!transcript.timing && retimeRanges) {
    ranges = retimeRanges;
  }
  // Times from the server or the aligner are more exact than those of a second transcription, so they stay.
  const exact = [...(transcript.exactRanges ?? []), ...(transcript.precisionRanges ?? [])];
  const held = clampToScenes(project, transcript, timings);
  const words = applyTimingsInRanges(transcript.words, held, ranges, exact);
  return applyWordChanges(project, transcript, { ...next, words }, { widenOnly });
}

/** Takes over the word starts that the aligner found. */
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
  const moves = marksOf(command.wordCount, ranges, transcript.exactRanges);
  const words = wordsAt(transcript.words, moves, (word) => {
    const measured = aligned.get(word.index);
    const start = acceptAlignedStart(word, measured);
    if (start === null) return null;
    // The end must lie behind the new start. Otherwise a word that was estimated too early would end, and its cut with
    // it, before the word is spoken.
    return { start, end: Math.max(word.end, measured?.end ?? 0, start + SHORTEST_WORD_SECONDS) };
  });
  const precisionRanges = dealtWith(transcript.precisionRanges);
  const next = { ...stampOf(transcript, precisionRanges), ...attempted, words, precisionRanges };
  // The second pass runs while the user edits, so it may widen cuts but never shorten them.
  return applyWordChanges(project, transcript, next, { widenOnly: command.rest });
}

/**
 * The transcript with an updated `timing`. A server's transcript keeps estimated times where nothing was measured yet,
 * so that other clips still get their turn.
 */
function stampOf(transcript: Transcript, precisionRanges: WordRange[]): Transcript {
  const { timing, retimeRanges, ...rest } = transcript;
  const count = transcript.words.length;
  const exact = joinWordRanges([...precisionRanges, ...(transcript.exactRanges ?? [])], count);
  const open = transcript.provider === 'gemini' && timing !== 'aligned' ? rangesBetween(exact, count) : [];
  if (open.length === 0) return { ...rest, timing: 'aligned' };
  return timing === 'kept' ? { ...rest, timing } : { ...rest, retimeRanges: open };
}

// ── Cuts that follow their words ────────────────────────────────────────────────────────────────────────

/** Returns the range of a cut around some words. It includes half of the pause on each side, up to a limit. */
function cutBoundsAround(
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

interface WidenedBounds {
  sourceStart: SourceSeconds;
  sourceEnd: SourceSeconds;
  /** Indexes of words that moved out of the cut, where the cut could not follow. */
  blocked: number[];
}

/** Widens a cut so that it keeps its words, at most up to the neighbouring cuts. It never shrinks. */
export function widenOnlyBounds(
  clip: Clip,
  cut: Segment,
  before: Transcript,
  words: readonly TranscriptWord[],
  sourceLength = 0,
): WidenedBounds {
  const { sourceStart, sourceEnd } = cut;
  const bounds: WidenedBounds = { sourceStart, sourceEnd, blocked: [] };
  const spoken = wordsBetween(before.words, sourceStart, sourceEnd);
  if (!spoken) return bounds;
  const first = words[spoken.from]!;
  const last = words[spoken.to]!;
  const leftAtStart = first.start < sourceStart;
  const leftAtEnd = last.start >= sourceEnd;
  if (!leftAtStart && !leftAtEnd) return bounds;

  const others = clip.segments.filter((other) => other !== cut);
  const endsBefore = others.map((other) => other.sourceEnd).filter((end) => end <= sourceStart + EDGE);
  const startsAfter = others.map((other) => other.sourceStart).filter((start) => start >= sourceEnd - EDGE);
  const around = cutBoundsAround(words, spoken, sourceLength);
  const start = Math.max(0, ...endsBefore, around[0]);
  const end = Math.min(around[1], ...startsAfter);
  const follows = !cut.boundaryEditedByUser;
  if (leftAtStart) {
    if (follows && start <= first.start + EDGE) bounds.sourceStart = roundSeconds(start);
    else bounds.blocked.push(first.index);
  }
  if (leftAtEnd) {
    if (follows && end > last.start) bounds.sourceEnd = roundSeconds(end);
    else bounds.blocked.push(last.index);
  }
  return bounds;
}

/**
 * Replaces the transcript by one with the same words at other times. Only cuts that contain moved words are rebuilt.
 * Words that haven't moved must be the same objects in both.
 */
function applyWordChanges(
  project: Project,
  before: Transcript,
  after: Transcript,
  { widenOnly = false } = {},
): Project {
  const changed = after.words.filter((word, index) => word !== before.words[index]);
  if (changed.length === 0) {
    const transcript = { ...after, words: before.words };
    return same(transcript, before) ? project : { ...project, transcript };
  }
  const sentences = after.sentences.map((sentence) => {
    const start = after.words[sentence.wordStart]!.start;
    const end = after.words[sentence.wordEnd]!.end;
    return sentence.start === start && sentence.end === end ? sentence : { ...sentence, start, end };
  });
  const transcript = { ...after, sentences };
  /** Whether a range of words contains one that has moved. */
  const isTouched = (heard: WordRange | null) => {
    const next = heard && changed[firstIndex(changed, (word) => word.index >= heard.from)];
    return next ? next.index <= heard.to : false;
  };
  const sourceLength = project.source?.durationSeconds;

  const rangeOf = (clip: Clip, cut: Segment, spoken: WordRange | null): [SourceSeconds, SourceSeconds] => {
    const own: [SourceSeconds, SourceSeconds] = [cut.sourceStart, cut.sourceEnd];
    if (!spoken || cut.boundaryEditedByUser) return own;
    if (widenOnly) {
      const { sourceStart, sourceEnd } = widenOnlyBounds(clip, cut, before, after.words, sourceLength);
      return [sourceStart, sourceEnd];
    }
    const around = cutBoundsAround(after.words, spoken, sourceLength);
    const wanted = coverHandCaptions(cut, around);
    return cutKept(...wanted) ? wanted : own;
  };
  const follow = (clip: Clip, cut: Segment): Segment => {
    const spoken = wordsBetween(before.words, cut.sourceStart, cut.sourceEnd);
    const now = wordsBetween(after.words, cut.sourceStart, cut.sourceEnd);
    if (!isTouched(spoken) && !isTouched(now)) return cut;
    const [sourceStart, sourceEnd] = rangeOf(clip, cut, spoken);
    const { id, boundaryEditedByUser } = cut;
    return buildSegment(transcript, { id, boundaryEditedByUser, sourceStart, sourceEnd }, cut, {
      isRetimed: true,
    });
  };
  const clips = project.clips.map((clip): Clip => {
    const segments = clip.segments.map((cut) => follow(clip, cut));
    return segments.every((cut, place) => cut === clip.segments[place]) ? clip : { ...clip, segments };
  });
  return { ...project, transcript, clips };
}
