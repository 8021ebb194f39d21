/**
 * Moves the words of a written line to where they are heard. A subtitle file only tells when a line begins and ends, so
 * its words were spread over that time as if the speaker never paused in it. A cut between them could tear a word.
 */
import { mergeRanges } from '#audio/speakers/ranges.ts';
import type { WordTiming } from '#shared/project/edit-commands.ts';
import {
  roundSeconds,
  type SourceSpan,
  type Transcript,
  type TranscriptWord,
} from '#shared/project/project-types.ts';
import { type Levels, quietLevel, quietRuns } from '../cuts/quiet-levels.ts';
import type { SourceStretch } from './script-cuts.ts';
import { breakScore } from './speech.ts';
import { isSpreadText, spreadWords } from './transcript-tools.ts';

/** Shorter silences also occur inside words. */
const SHORTEST_PAUSE_SECONDS = 0.12;
/** A subtitle may be shown slightly longer than its line is heard. */
const EDGE_PAUSE_SECONDS = 0.5;
/** A pause belongs to the nearest end of a word within this time. After a comma or a sentence it is more likely. */
const NEAR_SECONDS = 0.25;
const NEAR_MARK_SECONDS = 0.6;
const MARK_SCORE = 2;
/** No word contains a silence of this length, so it always lies between two. */
const SURE_PAUSE_SECONDS = 0.5;
/** A word begins softly, so it starts this long before the sound is loud. */
const ONSET_SECONDS = 0.033;
/** No speaker is faster. A shorter sound, such as a click, is no word. */
const LEAST_WORD_SECONDS = 0.1;
/** How long a word of a quick speaker takes. */
const QUICK_WORD_SECONDS = 0.3;

const lengthOf = ({ from, to }: SourceStretch) => to - from;
const canHold = (seconds: number, words: number) => seconds >= words * LEAST_WORD_SECONDS;

/** Whether the words were only spread over the time of their line, and not measured later. */
export function hasSpreadWords(transcript: Transcript): boolean {
  const { timing, ...untimed } = transcript;
  if (timing === 'aligned') return false;
  // Words that the server or the aligner measured keep their times in any case.
  if (transcript.provider) return transcript.provider === 'gemini';
  return transcript.words.every(({ p }) => p === 1) && !isSpreadText(untimed);
}

/**
 * The first seconds of each line, in which it is surely spoken. The whole lines would not do as a sample of speech: they
 * may be silent for most of the time for which they are shown.
 */
const surelySpoken = ({ words, sentences }: Transcript): SourceSpan[] =>
  sentences.map(({ wordStart, wordEnd }) => {
    const { start } = words[wordStart]!;
    const spoken = (wordEnd - wordStart + 1) * QUICK_WORD_SECONDS;
    return { start, end: Math.min(words[wordEnd]!.end, start + spoken) };
  });

/** Returns when each word of a line is heard; null when its sound doesn't fit the line. */
function timesInLine(line: readonly TranscriptWord[], pauses: readonly SourceStretch[]): SourceSpan[] | null {
  const texts = line.map(({ text }) => text);
  let start = line[0]!.start;
  let end = line.at(-1)!.end;
  const [first, last] = [pauses[0]!, pauses.at(-1)!];
  // What sounds for less than a word at the edge of a line belongs to the line beside it.
  if (first.from - start < LEAST_WORD_SECONDS && lengthOf(first) >= EDGE_PAUSE_SECONDS)
    start = roundSeconds(first.to - ONSET_SECONDS);
  if (end - last.to < LEAST_WORD_SECONDS && lengthOf(last) >= EDGE_PAUSE_SECONDS) end = last.from;
  const inner = pauses.filter(({ from, to }) => from > start && to < end);
  const spoken = end - start - inner.reduce((sum, pause) => sum + lengthOf(pause), 0);
  if (!canHold(spoken, texts.length)) return null;

  // The ends of words and the pauses are compared on a clock that counts only the seconds with speech.
  const ends = spreadWords(texts, { start: 0, end: spoken }).map((word) => word.end);
  const times: SourceSpan[] = [];
  let from = start;
  let silent = 0;
  for (const pause of inner) {
    const at = pause.from - start - silent;
    silent += lengthOf(pause);
    const distances = line.slice(0, -1).map((word, place) => {
      const near = breakScore(word) >= MARK_SCORE ? NEAR_MARK_SECONDS : NEAR_SECONDS;
      const canEnd =
        place >= times.length &&
        canHold(pause.from - from, place + 1 - times.length) &&
        canHold(end - pause.to, texts.length - place - 1);
      return canEnd ? Math.abs(ends[place]! - at) / near : Number.POSITIVE_INFINITY;
    });
    const nearest = Math.min(...distances);
    const isBetweenWords = nearest <= 1 || lengthOf(pause) >= SURE_PAUSE_SECONDS;
    if (!isBetweenWords || nearest === Number.POSITIVE_INFINITY) continue;
    const next = distances.indexOf(nearest) + 1;
    times.push(...spreadWords(texts.slice(times.length, next), { start: from, end: pause.from }));
    from = pause.to - ONSET_SECONDS;
  }
  return [...times, ...spreadWords(texts.slice(times.length), { start: from, end })];
}

/** Returns when each word is heard; null when the sound tells nothing new about them. */
export function heardTimes(transcript: Transcript, levels: Levels): WordTiming[] | null {
  if (!hasSpreadWords(transcript)) return null;
  const { words, sentences } = transcript;
  const threshold = quietLevel(levels, surelySpoken(transcript));
  const times = words.map(({ index, text, start, end }): WordTiming => ({ index, text, start, end }));
  let isNew = false;
  for (const { wordStart, wordEnd } of sentences) {
    const line = words.slice(wordStart, wordEnd + 1);
    // Where there is a gap between two words, they have been moved already.
    if (line.some(({ start }, place) => place > 0 && start > line[place - 1]!.end)) continue;
    const stretch = { from: line[0]!.start, to: line.at(-1)!.end };
    const silences = quietRuns(levels, threshold, stretch).filter(
      (run) => lengthOf(run) >= SHORTEST_PAUSE_SECONDS,
    );
    const pauses = mergeRanges(silences, LEAST_WORD_SECONDS);
    const heard = pauses.length > 0 ? timesInLine(line, pauses) : null;
    for (const [place, time] of heard?.entries() ?? []) {
      const { start, end } = line[place]!;
      if (time.start === start && time.end === end) continue;
      Object.assign(times[wordStart + place]!, time);
      isNew = true;
    }
  }
  return isNew ? times : null;
}
