// Carries the times of lyric lines over to their edited text. They follow its letters, because lines are also divided and
// joined, and everybody sets the spaces of lyrics differently.
import { commonPairs, MAX_CELLS } from '#shared/common-pairs.ts';
import { lettersOf } from '#shared/letters.ts';
import { clamp } from '#shared/numbers.ts';
import { MIN_CAPTION_SECONDS } from '#shared/project/editor-limits.ts';
import {
  type LyricLine,
  newId,
  roundSeconds,
  type SourceSpan,
  type SungWord,
} from '#shared/project/project-types.ts';
import { alignOps } from '#transcribe/words/align-chars.ts';

interface Letter {
  letter: string;
}

interface SungLetter extends Letter {
  line: LyricLine;
  /** When it is sung. 0 in a line without a time. */
  start: number;
}

export const newLine = (text: string): LyricLine => ({ id: newId().slice(0, 8), text });

/** The letters of all texts, each with the index of its text. */
export const spelled = (texts: readonly { text: string }[]) =>
  texts.flatMap(({ text }, owner) => [...lettersOf(text)].map((letter) => ({ letter, owner })));

/** Compares letters instead of words, because lyrics and speech recognition use spaces differently. */
export const commonLetters = (one: readonly Letter[], other: readonly Letter[]) =>
  commonPairs(
    one.map(({ letter }) => letter),
    other.map(({ letter }) => letter),
  );

/** Returns what was recognised in place of these words, if it differs from them. */
export const heardIn = (words: readonly SungWord[]): string | undefined =>
  words.some(({ heard }) => heard) ? words.map(({ heard, text }) => heard ?? text).join(' ') : undefined;

const sungIn = (words: readonly SungWord[], { start, end }: SourceSpan) =>
  words.filter((word) => start < (word.start + word.end) / 2 && (word.start + word.end) / 2 < end);

/** Each letter is sung with its word if that was recognised, or else when its place in the line says so. */
function sungLetters(line: LyricLine, words: readonly SungWord[]): SungLetter[] {
  const { time = { start: 0, end: 0 } } = line;
  const heard = sungIn(words, time).flatMap(({ text, start, end }) =>
    spelled([{ text }]).map(({ letter }, at, all) => ({
      letter,
      start: start + ((end - start) * at) / all.length,
    })),
  );
  const letters = spelled([line]);
  const known = commonLetters(letters, heard).map(([at, place]) => [at, heard[place]!.start] as const);
  const starts: number[] = [];
  let from = time.start;
  for (const [next, to] of [...known, [letters.length, time.end] as const]) {
    const step = (to - from) / (next - starts.length);
    for (; starts.length < next; from += step) starts.push(from);
    from = to;
  }
  return letters.map(({ letter }, at) => ({ letter, line, start: starts[at]! }));
}

/**
 * Returns the indexes of the letters that correspond, equal or replaced. Texts are compared from their ends, since of two
 * equal lines the first one is then the old one.
 */
function alignedLetters(old: readonly Letter[], now: readonly Letter[]): [number, number][] {
  if (old.length * now.length > MAX_CELLS) return [];
  const [one, other] = [old, now].map((letters) => letters.map(({ letter }) => letter).reverse());
  return alignOps(one!, other!)
    .flatMap(({ one, other }): [number, number][] =>
      one === null || other === null ? [] : [[old.length - 1 - one, now.length - 1 - other]],
    )
    .reverse();
}

/** Where a line is divided. Both parts stay long enough to be shown. */
function divisionAt({ line: { time }, start }: SungLetter): number {
  const [earliest, latest] = [time!.start + MIN_CAPTION_SECONDS, time!.end - MIN_CAPTION_SECONDS];
  return roundSeconds(clamp(start, earliest, latest));
}

/** Returns the lines for a part of the sheet in which none stayed as it was. */
function followChanged(was: readonly LyricLine[], texts: readonly string[], words: readonly SungWord[]) {
  const lines = texts.map(newLine);
  const old = was.flatMap((line) => sungLetters(line, words));
  const now = spelled(lines);
  const pairs = alignedLetters(old, now);
  const common = pairs.filter(([at, place]) => old[at]!.letter === now[place]!.letter);
  const isOtherText = 2 * common.length <= Math.min(old.length, now.length);
  // Such as another verse, or the same one in another language.
  if (isOtherText && was.length === texts.length)
    return was.map((line, at) => ({ ...line, text: texts[at]! }));

  const said = texts.map((): SungLetter[] => []);
  for (const [at, place] of isOtherText ? common : pairs) said[now[place]!.owner]!.push(old[at]!);
  const sources = said.map((letters, at) => {
    const from = new Set(letters.map(({ line }) => line));
    const own = now.filter(({ owner }) => owner === at);
    const length = Math.min(own.length, old.filter(({ line }) => from.has(line)).length);
    // An added line may have got a few letters that its neighbour has lost.
    return 2 * letters.length < length ? [] : letters.filter(({ line }) => line.time);
  });
  return lines.map((line, at) => {
    const [first, last] = [sources[at]![0], sources[at]!.at(-1)];
    if (!first || !last) return line;
    const before = sources
      .slice(0, at)
      .findLast(({ length }) => length > 0)
      ?.at(-1);
    const next = sources.slice(at + 1).find(({ length }) => length > 0)?.[0];
    const isLaterPart = before?.line === first.line;
    const time = {
      start: isLaterPart ? divisionAt(first) : first.line.time!.start,
      end: next?.line === last.line ? divisionAt(next) : last.line.time!.end,
    };
    const unsure = sources[at]!.some((letter) => letter.line.unsure);
    const heard = unsure && heardIn(sungIn(words, time));
    return {
      ...line,
      ...(!isLaterPart && { id: first.line.id }),
      time,
      ...(unsure && { unsure }),
      ...(heard && { heard }),
    };
  });
}

/** Returns the lines for an edited text. A line that says nothing of the earlier ones has no time. */
export function followText(
  was: readonly LyricLine[],
  texts: readonly string[],
  words: readonly SungWord[] = [],
): LyricLine[] {
  const old = was.map(({ text }) => text);
  const countIn = (lines: readonly string[], text: string) => lines.filter((line) => line === text).length;
  // A line that stands there more or less often than before may be a part of another one, so it equals no other here.
  const settled = (lines: readonly string[], side: string) =>
    lines.map((text, at) => (countIn(old, text) === countIn(texts, text) ? text : `${side}\n${at}`));
  const unchanged = commonPairs(settled(old, 'old'), settled(texts, 'new'));
  const lines: LyricLine[] = [];
  let from = 0;
  for (const [at, newAt] of [...unchanged, [was.length, texts.length]] as const) {
    lines.push(...followChanged(was.slice(from, at), texts.slice(lines.length, newAt), words));
    if (was[at]) lines.push(was[at]);
    from = at + 1;
  }
  return lines;
}
