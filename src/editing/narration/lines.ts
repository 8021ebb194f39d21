// A text as the lines of a narration, and where they stand. A line's `at` counts from the narration's start.
import type { PlayedSeconds } from '#shared/clocks.ts';
import { type Narration, type NarrationLine, roundSeconds } from '#shared/project/project-types.ts';

/** A smaller change of the clip's length moves no line. */
const SAME_LENGTH_SECONDS = 0.01;

const MARKS = `[.!?。！？…]*["'」』)\\]]*`;
/** Korean is often typed without a space behind its full stop. */
const SENTENCE_END = new RegExp(`(?<=[다요])\\.${MARKS}|[.!?。！？…]${MARKS}(?=\\s|$)`, 'g');

export function splitNarrationSentences(text: string): string[] {
  const ends = [...text.matchAll(SENTENCE_END)].map((mark) => mark.index + mark[0].length);
  return [0, ...ends].map((start, place) => text.slice(start, ends[place]).trim()).filter(Boolean);
}

const spokenSeconds = (lines: readonly NarrationLine[]) => lines.reduce((sum, line) => sum + line.seconds, 0);

/** The first line begins at once, and the same gap follows each. Without room they follow each other. */
export function spreadLines(lines: readonly NarrationLine[], room: PlayedSeconds): NarrationLine[] {
  const gap = Math.max(0, room - spokenSeconds(lines)) / lines.length;
  return lines.map((line, place) => ({
    ...line,
    at: roundSeconds(spokenSeconds(lines.slice(0, place)) + gap * place),
  }));
}

/** After a line's length has changed: each stays where it is, unless it would overlap or push the last one out. */
export function repairLines(lines: readonly NarrationLine[], room: PlayedSeconds): NarrationLine[] {
  let free = 0;
  return lines.map((line, place) => {
    const latest = room - spokenSeconds(lines.slice(place));
    const at = roundSeconds(Math.max(free, Math.min(line.at, latest)));
    free = at + line.seconds;
    return { ...line, at };
  });
}

/** Whether it was joined for a clip of another length. */
export const isJoinedForOther = ({ seconds: joinedFor }: Narration, seconds: PlayedSeconds) =>
  joinedFor !== undefined && Math.abs(joinedFor - seconds) > SAME_LENGTH_SECONDS;

/** The lines as they stand in a clip of this length. */
export function linesIn(narration: Narration, seconds: PlayedSeconds): NarrationLine[] {
  const { lines = [], from } = narration;
  return isJoinedForOther(narration, seconds) ? spreadLines(lines, seconds - from) : lines;
}

/** How much of it lies behind the clip's end. */
export function cutOffSeconds(narration: Narration, seconds: PlayedSeconds): number {
  const last = linesIn(narration, seconds).at(-1);
  return last ? Math.max(0, roundSeconds(narration.from + last.at + last.seconds - seconds)) : 0;
}
