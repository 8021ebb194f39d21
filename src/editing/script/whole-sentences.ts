import { isTorn } from '#captions/korean-breaks.ts';
import type { TimedLine } from './caption-lines.ts';
import { endsSentence, THOUGHT_PAUSE_SECONDS } from './speech.ts';

/** Without such limits, a talk whose language shows no end of a sentence would become a single one. */
const LONGEST_SECONDS = 14;
const MOST_CHARS = 120;
/** Where fewer lines show the end of a sentence, most ends can't be recognised. */
const ENDING_SHARE = 0.25;

/**
 * Joins lines that belong to one sentence. A subtitle file breaks a sentence where its line is full, and each of its
 * lines is a sentence of the transcript.
 */
export function wholeSentences(lines: readonly TimedLine[]): TimedLine[] {
  const showsEnds = lines.filter(({ text }) => endsSentence(text)).length >= lines.length * ENDING_SHARE;
  const whole: TimedLine[] = [];
  for (const { text, start, end } of lines) {
    const last = whole.at(-1);
    const goesOn =
      last &&
      !endsSentence(last.text) &&
      (showsEnds || isTorn(last.text, text)) &&
      start - last.end < THOUGHT_PAUSE_SECONDS &&
      end - last.start <= LONGEST_SECONDS &&
      last.text.length + text.length < MOST_CHARS;
    if (goesOn) whole.splice(-1, 1, { text: `${last.text} ${text}`, start: last.start, end });
    else whole.push({ text, start, end });
  }
  return whole;
}
