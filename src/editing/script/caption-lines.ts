// Converts transcripts, captions and chapters to lines with times.

import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp } from '#shared/numbers.ts';
import {
  type Caption,
  type Clip,
  type Cue,
  roundSeconds,
  type Transcript,
  type TranscriptSentence,
  type TranscriptWord,
} from '#shared/project/project-types.ts';
import { breakScore } from './speech.ts';

export interface TimedLine {
  text: string;
  start: SourceSeconds;
  end: SourceSeconds;
}

// ── Lines of a readable length ────────────────────────────────────────────────────────────────────────────

export interface LineLimits {
  maxSeconds: number;
  /** A good break near this length is preferred. */
  preferredSeconds: number;
  leastSeconds: number;
  idealSeconds: number;
  maxChars: number;
  leastWords: number;
}

const PLANNER_LINE: LineLimits = {
  maxSeconds: 14,
  preferredSeconds: 11,
  leastSeconds: 4,
  idealSeconds: 8,
  maxChars: 120,
  leastWords: 4,
};
const MAX_LINE_CHARS = 2000;
const SHORTEST_LINE_SECONDS = 0.1;

type SpokenWord = Pick<TranscriptWord, 'text' | 'start' | 'end'>;

/** Divides words into lines as well as possible, and returns the index of each line's last word. */
export function lineEnds(words: readonly SpokenWord[], limits: LineLimits): number[] {
  const { maxSeconds, preferredSeconds, leastSeconds, idealSeconds, maxChars, leastWords } = limits;
  const charsUpTo = [0];
  for (const word of words) charsUpTo.push(charsUpTo.at(-1)! + word.text.length + 1);
  const secondsOf = (first: number, last: number) => words[last]!.end - words[first]!.start;
  const charsOf = (first: number, last: number) => charsUpTo[last + 1]! - charsUpTo[first]! - 1;
  const last = words.length - 1;

  const bestEnd = (first: number, most: number, least: number): number | null => {
    let best: { end: number; score: number; miss: number } | null = null;
    for (let end = first + leastWords - 1; end <= last - leastWords; end++) {
      const seconds = secondsOf(first, end);
      if (seconds > most || charsOf(first, end) > maxChars) break;
      if (seconds < least) continue;
      const score = breakScore(words[end]!, words[end + 1]);
      const miss = Math.abs(seconds - idealSeconds);
      if (!best || score > best.score + 1e-9 || (score >= best.score - 1e-9 && miss < best.miss))
        best = { end, score, miss };
    }
    return best?.end ?? null;
  };

  const ends: number[] = [];
  let first = 0;
  while (
    last - first + 1 >= 2 * leastWords &&
    (secondsOf(first, last) > maxSeconds || charsOf(first, last) > maxChars)
  ) {
    const end =
      bestEnd(first, preferredSeconds, leastSeconds) ??
      bestEnd(first, maxSeconds, 0) ??
      Math.min(first + leastWords - 1, last - leastWords);
    ends.push(end);
    first = end + 1;
  }
  return words.length > 0 ? [...ends, last] : [];
}

export const textOf = (words: readonly Pick<TranscriptWord, 'text'>[]) =>
  words.map(({ text }) => text).join(' ');

function splitLineByWords(words: readonly SpokenWord[]): TimedLine[] {
  let first = 0;
  return lineEnds(words, PLANNER_LINE).map((last) => {
    const line = words.slice(first, last + 1);
    first = last + 1;
    return { text: textOf(line), start: line[0]!.start, end: line.at(-1)!.end };
  });
}

const isHighSurrogate = (code: number) => code >= 0xd800 && code < 0xdc00;

/** Splits a sentence without word times. Its time is divided by the number of characters. */
export function splitLineByText({ text, start, end }: TimedLine): TimedLine[] {
  const { maxChars, preferredSeconds } = PLANNER_LINE;
  const duration = end - start;
  const count = Math.max(1, Math.ceil(text.length / maxChars), Math.ceil(duration / preferredSeconds));
  const size = Math.min(maxChars, Math.ceil(text.length / count));
  const timeAt = (place: number) =>
    place >= text.length ? end : roundSeconds(start + (duration * place) / text.length);
  const lines: TimedLine[] = [];
  for (let from = 0; from < text.length; ) {
    let to = Math.min(text.length, from + size);
    if (to < text.length) {
      const space = text.lastIndexOf(' ', to);
      if (space > from) to = space;
      else if (isHighSurrogate(text.charCodeAt(to - 1))) to = Math.max(from + 2, to - 1);
    }
    const line = text.slice(from, to).trim();
    if (line) lines.push({ text: line, start: timeAt(from), end: timeAt(to) });
    from = to;
    while (text[from] === ' ') from += 1;
  }
  return lines;
}

/** Returns the transcript in the form that the planner of long videos expects. */
export function transcriptLines({ words, sentences }: Transcript): TimedLine[] {
  const { maxSeconds, maxChars } = PLANNER_LINE;
  const linesOf = (sentence: TranscriptSentence): TimedLine[] => {
    if (sentence.end - sentence.start <= maxSeconds && sentence.text.length <= maxChars) return [sentence];
    const own = words.slice(sentence.wordStart, sentence.wordEnd + 1);
    return textOf(own) === sentence.text ? splitLineByWords(own) : splitLineByText(sentence);
  };
  return sentences.flatMap(linesOf).map(({ text, start: from, end }) => {
    const start = Math.max(0, from);
    return {
      text: text.slice(0, MAX_LINE_CHARS),
      start,
      end: end > start ? end : roundSeconds(start + SHORTEST_LINE_SECONDS),
    };
  });
}

// ── Lines of a clip ─────────────────────────────────────────────────────────────────────────────────────

/** A cut begins with a breath, which may lie in the chapter before it. */
const LEAST_SHOWN_SECONDS = 0.4;

/**
 * Returns the chapters of a long clip, each with the first moment that a cut shows. `key` identifies the chapter in the
 * review. A cold open belongs to no chapter.
 */
export function shownChapters({ plan, segments }: Clip) {
  const body = segments
    .filter((cut) => !cut.coldOpen)
    .sort((one, other) => one.sourceStart - other.sourceStart);
  return (plan?.chapters ?? []).flatMap(({ title, start, end }) => {
    const cut = body.find(
      ({ sourceStart, sourceEnd }) =>
        Math.min(sourceEnd, end) - Math.max(sourceStart, start) > LEAST_SHOWN_SECONDS,
    );
    const key = `chapter:${start.toFixed(2)}-${end.toFixed(2)}`;
    return cut ? { title, start: Math.max(start, cut.sourceStart), cutId: cut.id, key } : [];
  });
}

export type CueLine = Pick<Caption, 'text' | 'fromSeconds' | 'toSeconds'>;

/** Spreads the lines of a caption over its whole time without gaps. Returns null when there is nothing to spread. */
export function spreadCaptionLines(
  lines: readonly CueLine[],
  { fromSeconds, toSeconds, cues }: Pick<Caption, 'fromSeconds' | 'toSeconds'> & { cues?: Cue[] },
): CueLine[] | null {
  if (lines.length < 2 || cues?.length === lines.length) return null;
  const length = roundSeconds(Math.max(0, toSeconds - fromSeconds));
  const spread: CueLine[] = [];
  let end = 0;
  for (const line of lines) {
    const from = roundSeconds(clamp(line.fromSeconds, end, length));
    const to = roundSeconds(Math.min(line.toSeconds, length));
    if (to <= from) return null;
    spread.push({ text: line.text, fromSeconds: from, toSeconds: to });
    end = to;
  }
  return spread.map((line, place) => ({
    ...line,
    fromSeconds: place === 0 ? 0 : line.fromSeconds,
    toSeconds: spread[place + 1]?.fromSeconds ?? length,
  }));
}
