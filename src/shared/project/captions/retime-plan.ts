// Decides which parts of the source must be transcribed again or aligned before all word times are exact.

import { asRecord, textOf } from '../../record.ts';
import { firstIndex } from '../../sorted.ts';
import { candidateRanges } from '../checks/recommendation.ts';
import type { AlignedWord } from '../edit-commands.ts';
import {
  type Project,
  roundSeconds,
  type SourceSpan,
  type TranscriptSentence,
  type TranscriptWord,
  type WordRange,
} from '../project-types.ts';
import { wordsBetween } from './caption-builder.ts';
import { joinWordRanges, needsRetime } from './word-retime.ts';

export const RETIME_AHEAD_MAX_WINDOWS = 32;
/** Extra seconds on both sides of a window, since words may be spoken earlier or later than estimated. */
const AHEAD_PADDING_SECONDS = 2;
/** When the windows cover more than this share of the source, transcribing the whole source is faster. */
const AHEAD_MAX_SHARE = 0.5;
/** The most words that the aligner accepts. */
const MAX_ALIGNED_WORDS = 100_000;

/** Sorts spans by time and joins those that touch. */
function joinSpans(spans: readonly SourceSpan[]): SourceSpan[] {
  const joined: SourceSpan[] = [];
  for (const { start, end } of spans.toSorted((one, other) => one.start - other.start)) {
    const last = joined.at(-1);
    if (last && start <= last.end) last.end = Math.max(last.end, end);
    else joined.push({ start, end });
  }
  return joined;
}

/** The source ranges of the cuts in the named clips, or in all clips. */
function clipWindows({ clips }: Project, clipIds?: readonly string[]): SourceSpan[] {
  const wanted = clipIds ? clips.filter((clip) => clipIds.includes(clip.id)) : clips;
  const cuts = wanted.flatMap((clip) => clip.segments);
  return joinSpans(cuts.map(({ sourceStart, sourceEnd }) => ({ start: sourceStart, end: sourceEnd })));
}

/** Returns a fast test for whether a stretch of the source overlaps a window. The windows must be sorted. */
function meets(windows: readonly SourceSpan[]) {
  return ({ start, end }: SourceSpan) => {
    const next = windows[firstIndex(windows, (window) => window.end > start)];
    return next !== undefined && next.start < end;
  };
}

/** Returns a test for whether a sentence has a word outside the given ranges. */
function isOpen(covered: readonly WordRange[]) {
  return ({ wordStart, wordEnd }: Pick<TranscriptSentence, 'wordStart' | 'wordEnd'>) => {
    const range = covered[firstIndex(covered, ({ to }) => to >= wordStart)];
    return !range || range.from > wordStart || range.to < wordEnd;
  };
}

// ── Hearing single windows first ────────────────────────────────────────────────────────────────────────

/**
 * Whether a clip contains words with estimated times only. `heard` lists words that were already measured ahead of the
 * others.
 */
export function hasGuessedWords(project: Project, clipId: string, heard: readonly WordRange[] = []): boolean {
  const { transcript } = project;
  if (!transcript || (!needsRetime(transcript) && transcript.timing !== 'kept')) return false;
  const { words, exactRanges = [], precisionRanges = [] } = transcript;
  const isGuessed = isOpen(joinWordRanges([...exactRanges, ...precisionRanges, ...heard], words.length));
  return clipWindows(project, [clipId]).some(({ start, end }) => {
    const spoken = wordsBetween(words, start, end);
    return spoken ? isGuessed({ wordStart: spoken.from, wordEnd: spoken.to }) : false;
  });
}

export interface AheadPlan {
  windows: SourceSpan[];
  ranges: WordRange[];
  words: Pick<TranscriptWord, 'index' | 'text' | 'start' | 'end'>[];
}

/**
 * The parts of the source to transcribe first for clips that wait for exact times; null when the whole source should be
 * transcribed instead.
 */
export function aheadPlan(project: Project, clipIds: readonly string[]): AheadPlan | null {
  const { transcript, source } = project;
  if (!transcript || !needsRetime(transcript)) return null;
  const { words } = transcript;
  const spoken = clipWindows(project, clipIds).flatMap(
    ({ start, end }) => wordsBetween(words, start, end) ?? [],
  );
  const ranges = joinWordRanges(spoken, words.length);
  if (ranges.length === 0) return null;

  const windows = joinSpans(
    ranges.map(({ from, to }) => {
      const last = words[to]!;
      return {
        start: roundSeconds(Math.max(0, words[from]!.start - AHEAD_PADDING_SECONDS)),
        end: roundSeconds(Math.max(last.start, last.end) + AHEAD_PADDING_SECONDS),
      };
    }),
  );
  const length = source?.durationSeconds || (words.at(-1)?.end ?? 0);
  const heard = windows.reduce((sum, { start, end }) => sum + end - start, 0);
  if (!(length > 0) || heard > length * AHEAD_MAX_SHARE || windows.length > RETIME_AHEAD_MAX_WINDOWS)
    return null;
  return {
    windows,
    ranges,
    words: windows.flatMap(({ start, end }) =>
      words
        .slice(
          firstIndex(words, (word) => word.start >= start),
          firstIndex(words, (word) => word.start >= end),
        )
        .map(({ index, text, start, end }) => ({ index, text, start, end })),
    ),
  };
}

// ── The aligner ─────────────────────────────────────────────────────────────────────────────────────────

export type AlignedSentence = Pick<TranscriptSentence, 'start' | 'end' | 'wordStart' | 'wordEnd'>;

export interface PrecisionPlan {
  /** The sentences that clips need. Exports wait for these. */
  first: AlignedSentence[];
  rest: AlignedSentence[];
}

/**
 * The sentences with words that the aligner hasn't measured yet; null when the transcript can't or needn't be aligned.
 */
export function precisionSentences(
  project: Project,
  clipIds?: string | readonly string[],
): PrecisionPlan | null {
  const { transcript, recommendations } = project;
  // The aligner knows only Korean.
  if (transcript?.language !== 'ko' || transcript.provider === 'scribe') return null;
  const { words, sentences, provider, precisionRanges = [], exactRanges = [] } = transcript;
  if (words.length === 0 || words.length > MAX_ALIGNED_WORDS) return null;

  const estimated = provider === 'gemini';
  const attempted = estimated ? (transcript.precisionAttemptedRanges ?? []) : [];
  const covered = joinWordRanges([...precisionRanges, ...attempted, ...exactRanges], words.length);
  const wanted = sentences
    .filter(isOpen(covered))
    .map(({ start, end, wordStart, wordEnd }) => ({ start, end, wordStart, wordEnd }));

  const named = typeof clipIds === 'string' ? [clipIds] : clipIds;
  const isFirst = meets(clipWindows(project, estimated ? named : undefined));
  const candidates = recommendations?.candidates.flatMap(candidateRanges) ?? [];
  // A server's transcript has thousands of estimated times. Only words in clips and proposals are worth aligning.
  const isSeen = estimated ? meets(joinSpans([...clipWindows(project), ...candidates])) : () => true;
  return {
    first: wanted.filter(isFirst),
    rest: wanted.filter((sentence) => !isFirst(sentence) && isSeen(sentence)),
  };
}

/** The same plan with the sentences of one clip first, so that its film needn't wait for other clips. */
export function precisionSplit(project: Project, clipId: string | null): PrecisionPlan | null {
  const clipIds = clipId === null ? [] : [clipId];
  const plan = precisionSentences(project, clipIds);
  if (!plan) return null;
  const isOwn = meets(clipWindows(project, clipIds));
  const others = [...plan.first.filter((sentence) => !isOwn(sentence)), ...plan.rest];
  return {
    first: plan.first.filter(isOwn),
    rest: others.sort((one, other) => one.wordStart - other.wordStart),
  };
}

const finite = (value: unknown) => (Number.isFinite(value) ? (value as number) : null);

/** Reads the aligner's result and drops invalid words. */
export function readAlignedWords(value: unknown): AlignedWord[] {
  if (!Array.isArray(value)) return [];
  return value.flatMap((row) => {
    const { wordIndex, text, start, end, confidence, unknownChars, alignedChars } = asRecord(row) ?? {};
    if (!Number.isInteger(wordIndex) || typeof text !== 'string') return [];
    return {
      index: wordIndex as number,
      text,
      start: finite(start),
      end: finite(end),
      confidence: finite(confidence),
      unknownChars: textOf(unknownChars),
      ...(typeof alignedChars === 'string' && { alignedChars }),
    };
  });
}
