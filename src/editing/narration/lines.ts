// Splits a text into the lines of a narration and places them. A line's `at` counts from the narration's start.
import type { PlayedSeconds } from '#shared/clocks.ts';
import { isShortened } from '#shared/letters.ts';
import { type Narration, type NarrationLine, roundSeconds } from '#shared/project/project-types.ts';

/** A change of the clip's length below this moves no line. */
const SAME_LENGTH_SECONDS = 0.01;

const MARKS = `[.!?。！？…]*["'」』)\\]]*`;
/** Koreans often type no space after a full stop, and there is none in Japanese and Chinese. */
const SENTENCE_END = new RegExp(
  `(?:(?<=[다요])\\.|[。！？](?![。！？」』]))${MARKS}|[.!?…]${MARKS}(?=\\s|$)`,
  'g',
);

/** Nobody hears or sees a second space, so it mustn't have a text read and paid for again. */
export const withoutGaps = (text: string) => text.replace(/[ \t\u00a0]+/g, ' ').trim();

export function splitNarrationSentences(text: string): string[] {
  const ends = [...text.matchAll(SENTENCE_END)]
    .map((mark) => mark.index + mark[0].length)
    .filter((end) => !isShortened(text.slice(0, end), text.slice(end).trim()));
  return [0, ...ends].map((start, place) => withoutGaps(text.slice(start, ends[place]))).filter(Boolean);
}

const spokenSeconds = (lines: readonly NarrationLine[]) => lines.reduce((sum, line) => sum + line.seconds, 0);

/**
 * Spreads the lines over the clip: the first starts at once, and equal gaps separate them. Without enough room the gaps
 * are zero.
 */
export function spreadLines(lines: readonly NarrationLine[], room: PlayedSeconds): NarrationLine[] {
  const gap = Math.max(0, room - spokenSeconds(lines)) / lines.length;
  return lines.map((line, place) => ({
    ...line,
    at: roundSeconds(spokenSeconds(lines.slice(0, place)) + gap * place),
  }));
}

/**
 * Corrects the lines after one of them changed its length. Each line stays where it is, unless it would overlap another
 * or push the last one out.
 */
export function repairLines(lines: readonly NarrationLine[], room: PlayedSeconds): NarrationLine[] {
  let free = 0;
  return lines.map((line, place) => {
    const latest = room - spokenSeconds(lines.slice(place));
    const at = roundSeconds(Math.max(free, Math.min(line.at, latest)));
    free = at + line.seconds;
    return { ...line, at };
  });
}

/** Whether the narration was put together for a clip of another length. */
export const isJoinedForOther = ({ seconds: joinedFor }: Narration, seconds: PlayedSeconds) =>
  joinedFor !== undefined && Math.abs(joinedFor - seconds) > SAME_LENGTH_SECONDS;

/** Returns the lines as they stand in a clip of this length. */
export function linesIn(narration: Narration, seconds: PlayedSeconds): NarrationLine[] {
  const { lines = [], from } = narration;
  return isJoinedForOther(narration, seconds) ? spreadLines(lines, seconds - from) : lines;
}

/** Returns how many seconds of the narration lie behind the clip's end. */
export function cutOffSeconds(narration: Narration, seconds: PlayedSeconds): number {
  const last = linesIn(narration, seconds).at(-1);
  return last ? Math.max(0, roundSeconds(narration.from + last.at + last.seconds - seconds)) : 0;
}
