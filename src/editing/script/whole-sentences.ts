import { isTorn } from '#captions/korean-breaks.ts';
import type { TranscriptSentence, TranscriptWord } from '#shared/project/project-types.ts';
import { type TimedLine, textOf } from './caption-lines.ts';
import { endsSentence, splitSentences, THOUGHT_PAUSE_SECONDS } from './speech.ts';

/** Without such limits, a talk whose language shows no end of a sentence would become a single one. */
const LONGEST_SECONDS = 14;
const MOST_CHARS = 120;
/** Where fewer lines show the end of a sentence, most ends can't be recognised. */
const ENDING_SHARE = 0.25;

/** Divides a line where a sentence ends inside of it. */
function atEnds(line: TranscriptSentence, words: readonly TranscriptWord[]): TimedLine[] {
  const own = words.slice(line.wordStart, line.wordEnd + 1);
  // A word that the user's dictionary has corrected can consist of two.
  if (textOf(own) !== line.text || own.some(({ text }) => /\s/.test(text))) return [line];
  let next = 0;
  return splitSentences(line.text).map((text) => {
    const first = next;
    next += text.split(' ').length;
    return { text, start: own[first]!.start, end: own[next - 1]!.end };
  });
}

/** Speakers also breathe or look for a word between two words that belong together. */
const BREATH_SECONDS = 1;

/** "그죠?" belongs to what was said before it. An answer such as "네" doesn't. */
const FEW_LETTERS = 4;
const ANSWER = /^(?:네|예|응|어|왜|아니)/;
const isTag = (text: string) =>
  text.replace(/\P{L}/gu, '').length <= FEW_LETTERS && endsSentence(text) && !ANSWER.test(text);

/**
 * Joins lines that belong to one sentence. A subtitle file breaks a sentence where its line is full, and each of its
 * lines is a sentence of the transcript.
 */
export function wholeSentences(lines: readonly TimedLine[]): TimedLine[] {
  const showsEnds = lines.filter(({ text }) => endsSentence(text)).length >= lines.length * ENDING_SHARE;
  const whole: TimedLine[] = [];
  for (const { text, start, end } of lines) {
    const last = whole.at(-1);
    const isNear = last && start - last.end < THOUGHT_PAUSE_SECONDS;
    const goesOn =
      last &&
      !endsSentence(last.text) &&
      start - last.end < BREATH_SECONDS &&
      (showsEnds || isTorn(last.text, text)) &&
      end - last.start <= LONGEST_SECONDS &&
      last.text.length + text.length < MOST_CHARS;
    if (goesOn || (isNear && isTag(text)))
      whole.splice(-1, 1, { text: `${last.text} ${text}`, start: last.start, end });
    else whole.push({ text, start, end });
  }
  return whole;
}

/** The sentences that were spoken, also where one ends and the next begins in the middle of a line. */
export const spokenSentences = (lines: readonly TranscriptSentence[], words: readonly TranscriptWord[]) =>
  wholeSentences(lines.flatMap((line) => atEnds(line, words)));
