// Decides which stretches of sound the model gets. Each is a minute long at most.
import { looseNumber, roundTo } from '#shared/numbers.ts';
import type { SourceSpan } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { firstIndex } from '#shared/sorted.ts';
import type { JobWord } from './align-types.ts';

/**
 * Added on both sides, so a stretch of 59 seconds in the middle of a file becomes exactly 60 and
 * still fits.
 */
const RANGE_PAD_SECONDS = 0.5;
const MAX_ONNX_INPUT_SECONDS = 60;
/**
 * Keeps small floating-point errors from making a stretch of 60 seconds too long or from
 * separating ranges that touch.
 */
const EPSILON = 1e-6;

interface WordStretch {
  wordStart: number;
  /** The last word, included. */
  wordEnd: number;
}

interface AlignWindow extends SourceSpan, WordStretch {
  sentences: number;
  words: JobWord[];
}

export const isTooLong = (seconds: number) => seconds > MAX_ONNX_INPUT_SECONDS + EPSILON;

const rounded = <Span extends SourceSpan>(span: Span): Span => ({
  ...span,
  start: roundTo(span.start, 3),
  end: roundTo(span.end, 3),
});

/**
 * The margins stop at the ends of the file: 0.2 to 3 with a limit of 3.1 gives 0 to 3.1.
 */
const padded = (start: number, end: number, limit: number): SourceSpan => ({
  start: Math.max(0, start - RANGE_PAD_SECONDS),
  end: Math.min(limit, end + RANGE_PAD_SECONDS),
});

/**
 * Keeps the number and order of the words. An entry that isn't a record becomes a word with empty
 * text and no lineage.
 */
export function jobWords(words: readonly unknown[]): JobWord[] {
  return words.map((word) => {
    const { text, start, captionId, wordIndex } = asRecord(word) ?? {};
    return {
      text: String(text ?? ''),
      start: looseNumber(start),
      captionId: typeof captionId === 'string' ? captionId : null,
      wordIndex: Number.isInteger(wordIndex) ? (wordIndex as number) : null,
    };
  });
}

/** Adds margins to the ranges, sorts them and joins those that touch. */
export function mergeRanges(ranges: readonly unknown[], mediaDuration: number): SourceSpan[] {
  const limit = Number.isFinite(mediaDuration) ? mediaDuration : Number.POSITIVE_INFINITY;
  // The margins come before the filter, so a range from 3 to 3 survives as 2.5 to 3.5. Ranges that
  // begin well past the end of the file drop out, as do those with a time that isn't a number.
  const usable = ranges
    .map((range) => padded(looseNumber(asRecord(range)?.start), looseNumber(asRecord(range)?.end), limit))
    .filter(({ start, end }) => Number.isFinite(end) && end > start)
    .sort((one, other) => one.start - other.start);
  const merged: SourceSpan[] = [];
  for (const range of usable) {
    const last = merged.at(-1);
    // Ranges 1 to 2 and 2.8 to 4 are 0.5 to 2.5 and 2.3 to 4.5 with margins, and become 0.5 to
    // 4.5. The larger end is kept because a later range can lie inside an earlier one. The changed
    // objects come from `padded`, so the caller's ranges stay as they were.
    if (last && range.start <= last.end + EPSILON) last.end = Math.max(last.end, range.end);
    else merged.push(range);
  }
  return merged.map(rounded);
}

export const longestRangeSeconds = (ranges: readonly SourceSpan[]) =>
  ranges.reduce((longest, { start, end }) => Math.max(longest, roundTo(end - start, 3)), 0);

/**
 * Returns an empty list for an unusable sentence, which `flatMap` then removes.
 */
function readSentence(value: unknown): (SourceSpan & WordStretch) | [] {
  const record = asRecord(value) ?? {};
  const [start, end] = [looseNumber(record.start), looseNumber(record.end)];
  const [wordStart, wordEnd] = [record.wordStart as number, record.wordEnd as number];
  const hasWords = Number.isInteger(wordStart) && Number.isInteger(wordEnd) && wordStart >= 0;
  return hasWords && wordStart <= wordEnd && Number.isFinite(start + end)
    ? { start, end, wordStart, wordEnd }
    : [];
}

/**
 * Joins consecutive sentences to windows. Windows begin and end between sentences, so every word has exactly one.
 * `skipped` lists sentences that are too long for any window.
 */
export function sentenceWindows(
  sentences: readonly unknown[],
  words: readonly JobWord[],
  mediaDuration: number,
): { windows: AlignWindow[]; skipped: WordStretch[] } {
  // A duration of NaN or 0 means that no end is known.
  const limit = mediaDuration > 0 ? mediaDuration : Number.POSITIVE_INFINITY;
  // Sorts the words by index and keeps the first of those with the same index. Words without an
  // index or a start are left out, so an index isn't a position in this list, and `placeOf` has to
  // look it up.
  const indexed = words
    .filter(({ wordIndex, start }) => wordIndex !== null && Number.isFinite(start))
    .sort((one, other) => one.wordIndex! - other.wordIndex!)
    .filter((word, place, all) => word.wordIndex !== all[place - 1]?.wordIndex);
  const placeOf = (index: number) => firstIndex(indexed, ({ wordIndex }) => wordIndex! >= index);

  const windows: AlignWindow[] = [];
  const skipped: WordStretch[] = [];
  let lastEnd = -1;
  for (const sentence of sentences
    .flatMap(readSentence)
    .sort((one, other) => one.wordStart - other.wordStart)) {
    const { wordStart, wordEnd } = sentence;
    // A sentence that shares words with an earlier one is dropped and appears in neither list;
    // otherwise a word could land in two windows.
    if (wordStart <= lastEnd) continue;
    lastEnd = wordEnd;
    const own = indexed.slice(placeOf(wordStart), placeOf(wordEnd + 1));
    // Word starts outside the sentence's own times widen the stretch, so those words are heard
    // too. A sentence that ends before it starts is treated as ending at its start.
    const sound = padded(
      own.reduce((least, { start }) => Math.min(least, start), sentence.start),
      own.reduce((most, { start }) => Math.max(most, start), Math.max(sentence.start, sentence.end)),
      limit,
    );
    if (isTooLong(sound.end - sound.start)) {
      skipped.push({ wordStart, wordEnd });
      continue;
    }
    const open = windows.at(-1);
    const joined = open && { start: Math.min(open.start, sound.start), end: Math.max(open.end, sound.end) };
    // With a window of 0 to 40 for words 0 to 99, a sentence from word 100 that ends at 58 joins
    // it, while one that ends at 75 opens a new window. A skipped sentence leaves a gap in the
    // word numbers, so nothing is joined across it.
    if (joined && open.wordEnd + 1 === wordStart && !isTooLong(joined.end - joined.start)) {
      Object.assign(open, joined, { wordEnd, sentences: open.sentences + 1, words: open.words.concat(own) });
    } else windows.push({ ...sound, wordStart, wordEnd, sentences: 1, words: own });
  }
  return { windows: windows.map(rounded), skipped };
}
