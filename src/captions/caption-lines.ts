/**
 * Breaks captions into lines: how wide a text is in caption characters, how words fill lines, and where a Korean reader
 * would break. Words are first filled in greedily, which is fast and tells whether a text fits. The Korean rules then
 * move only the breaks that are used.
 */
import { withoutTags } from '#ass/tag-blocks.ts';
import { drawableText, graphemesOf } from '#shared/letters.ts';
import { isUnspaced, japanesePhrases, unspacedWords } from './japanese-phrases.ts';
import { breakCosts, isTorn, WORD_GAP } from './korean-breaks.ts';

const SPACE_WIDTH = 0.35;
const MARK_WIDTH = 0.2;
const ALPHANUMERIC_WIDTH = 0.7;
/** Letters as narrow as Latin ones. Accents, and vowels above or below a Thai or Arabic letter, take no width. */
const NARROW_LETTER =
  /[\d\p{Script=Latin}\p{Script=Cyrillic}\p{Script=Greek}\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Thai}\p{Script=Devanagari}]/u;
const NARROW_MARKS = new Set('.,!?;:()[]{}\'"`~-');

/** Caption text without empty lines, and with single spaces. */
export function normalizeCaptionText(text: unknown): string {
  return String(text ?? '')
    .split(/\r?\n+/)
    .map(collapse)
    .filter(Boolean)
    .join('\n');
}

export function collapse(text: string): string {
  return drawableText(text).replace(/\s+/g, ' ').trim();
}

/** The number of UTF-16 units other than white space. */
export function getVisibleCaptionLength(text: unknown): number {
  return String(text ?? '').replace(/\s+/g, '').length;
}

export function getCaptionLineMeasure(text: string): number {
  return extendMeasure(0, text);
}

function widthOf(char: string): number {
  if (NARROW_MARKS.has(char)) return MARK_WIDTH;
  if (/\p{Mn}/u.test(char)) return 0;
  return NARROW_LETTER.test(char) ? ALPHANUMERIC_WIDTH : 1;
}

/**
 * The width of a text that continues one of the width `sum`. All code adds up widths from left to right in this way, so
 * that rounding errors are the same everywhere.
 */
export function extendMeasure(sum: number, text: string): number {
  let gap = false;
  for (const char of text) {
    if (/\s/.test(char)) {
      gap = sum > 0;
    } else {
      if (gap) sum += SPACE_WIDTH;
      gap = false;
      sum += widthOf(char);
    }
  }
  return sum;
}

/** The number of non-empty lines in ASS text. */
export const countCaptionTextLines = (text: string): number =>
  countPlainLines(withoutTags(text).replaceAll('\\N', '\n'));

/** The number of non-empty lines in a text as it was typed, in which `\N` is no line break. */
export const countPlainLines = (text: string): number =>
  text.split('\n').filter((line) => line.trim()).length;

function fillPieces(letters: readonly string[], room: number): string[] {
  const pieces = [''];
  let measure = 0;
  for (const letter of letters) {
    const extended = extendMeasure(measure, letter);
    const isFull = measure > 0 && extended > room;
    if (isFull) pieces.push('');
    pieces[pieces.length - 1] += letter;
    measure = isFull ? getCaptionLineMeasure(letter) : extended;
  }
  return pieces.map((piece) => piece.trim()).filter(Boolean);
}

/**
 * A phone number, an amount or a web address, which nobody could read from two captions, and a long word of an alphabet,
 * whose parts would look like two words.
 */
const WHOLE =
  /\d-\d{3,4}-\d{4}|,\d{3}원|[a-z\d]\.[a-z]{2}|^\P{L}*[\p{Script=Latin}\p{Script=Cyrillic}\p{Script=Greek}'’-]+\P{L}*$/iu;
const WHOLE_ROOM = 1.25;
/** How wide a line with this text may be. One with a number may be somewhat wider than others: 010-1234-5678입니다. */
export const lineRoom = (text: string, budget: number) => budget * (WHOLE.test(text) ? WHOLE_ROOM : 1);

/**
 * Splits a word that is longer than a line into as few and as even pieces as possible, so that no line holds only a
 * particle. A number that fits on a line isn't split.
 */
export function splitLongToken(token: string, budget: number): string[] {
  const fits = (part: string) => getCaptionLineMeasure(part) <= lineRoom(part, budget);
  // 권사님(010-1234-5678)께: a name belongs to the words before it more closely than to its number.
  const named = getCaptionLineMeasure(token) > budget ? token.split(/(?<=[가-힣]{2})(?=\()/) : [];
  if (named.length > 1) return named.flatMap((part) => splitLongToken(part, budget));
  if (fits(token)) return [token];
  const phrases = japanesePhrases(token);
  const letters = phrases.flatMap((phrase) => {
    if (phrases.length > 1 && fits(phrase)) return phrase;
    if (isUnspaced(phrase)) return unspacedWords(phrase);
    return phrase
      .split(/([a-z\d]+(?:[,.:-]\d+)*[./:@?=&_-]*)/i)
      .flatMap((part) => (/^[a-z\d]/i.test(part) && fits(part) ? part : graphemesOf(part)));
  });
  const fewest = fillPieces(letters, budget);
  for (let room = getCaptionLineMeasure(token) / fewest.length; room < budget; room += 0.5) {
    const pieces = fillPieces(letters, room);
    if (pieces.length === fewest.length) return pieces;
  }
  return fewest;
}

interface LineFill {
  lines: string[];
  /** Adds a word to the last line or to a new one. Returns false when that would need too many lines. */
  add(word: string): boolean;
}

export function createLineFill(budget: number, maxLines: number): LineFill {
  const lines = [''];
  let measure = 0;
  const addPiece = (piece: string) => {
    const last = lines.length - 1;
    const more = lines[last] ? ` ${piece}` : piece;
    const extended = extendMeasure(measure, more);
    // A joined emoji may be wider than a whole line, so the first piece of a line is always accepted.
    if (extended <= budget || !lines[last]) {
      lines[last] += more;
      measure = extended;
      return true;
    }
    if (lines.length === maxLines) return false;
    lines.push(piece);
    measure = getCaptionLineMeasure(piece);
    return true;
  };
  return {
    lines,
    add: (word) =>
      getCaptionLineMeasure(word) > budget ? splitLongToken(word, budget).every(addPiece) : addPiece(word),
  };
}

/** Fills the text into at most `maxLines` lines; null when it needs more. */
export function splitPhraseIntoLines(text: string, budget: number, maxLines: number): string[] | null {
  const fill = createLineFill(budget, maxLines);
  return text.split(WORD_GAP).every(fill.add) ? fill.lines.filter(Boolean) : null;
}

/** The words of a text with the values that are needed repeatedly while searching for line breaks. */
export interface MeasuredWords {
  words: readonly string[];
  /** The cost of a break before each word. */
  costs: readonly number[];
  /** For each word, the widths of the lines that begin with it and fit the budget: of one word, of two and so on. */
  widths: readonly (readonly number[])[];
}

export function measureWords(text: string, budget: number): MeasuredWords {
  const words = text.split(WORD_GAP).filter(Boolean);
  const widths = words.map((_, from) => {
    const fitting: number[] = [];
    for (let to = from, width = 0; to < words.length; to++) {
      width = extendMeasure(width, ` ${words[to]}`);
      if (width > budget) break;
      fitting.push(width);
    }
    return fitting;
  });
  return { words, costs: breakCosts(words), widths };
}

/** Returns by how many characters two lines may differ in length to avoid a break of this cost. */
const worthOf = (cost: number) => (cost > 0 ? cost ** 2 / 4 : cost);

/** Caption characters. A narrower line looks like a word that was left over. */
const LEAST_WIDTH = 4.5;
/** By how many characters more two lines may differ in length for each one that the narrower line lacks. */
const MISSING_WORTH = 1.5;

/** How many characters the narrower of two lines lacks, when the second begins with the word `at`. */
export const missingWidth = ({ widths }: MeasuredWords, from: number, at: number, to: number): number =>
  Math.max(0, LEAST_WIDTH - Math.min(widths[from]![at - from - 1]!, widths[at]![to - at - 1]!));

/** Returns the word that begins the second line when the words from `from` to `to` are broken where they read best. */
export function findLineBreak(measured: MeasuredWords, from: number, to: number): number | null {
  const { costs, widths } = measured;
  let best: number | null = null;
  let lowest = Number.POSITIVE_INFINITY;
  for (let at = from + 1; at < to; at++) {
    const first = widths[from]![at - from - 1];
    if (first === undefined) break;
    const second = widths[at]![to - at - 1];
    if (second === undefined) continue;
    const missing = MISSING_WORTH * missingWidth(measured, from, at, to);
    const score = Math.abs(first - second) + worthOf(costs[at]!) + missing;
    if (score < lowest) {
      lowest = score;
      best = at;
    }
  }
  return best;
}

/**
 * The final lines of a phrase. A good line break stays where the greedy fill put it, unless lines should be balanced. A
 * bad one stays, too, if there is no better place, since no text may be lost.
 */
export function layoutPhraseLines(
  text: string,
  budget: number,
  maxLines: number,
  balance = false,
): string[] | null {
  const greedy = splitPhraseIntoLines(text, budget, maxLines);
  if (greedy?.length !== 2) return greedy;
  if (!balance && !isTorn(greedy[0]!, greedy[1]!)) return greedy;

  const measured = measureWords(text, budget);
  const at = findLineBreak(measured, 0, measured.words.length);
  return at === null ? greedy : [measured.words.slice(0, at).join(' '), measured.words.slice(at).join(' ')];
}

/** How much longer one of two rows may be than the other, as a share of the whole text. */
const LONGER_ROW = 0.75;

/** One row for a text that is no wider than `room`, else two that are broken where a Korean reader would break them. */
export function inTwoRows(text: string, room: number): string[] {
  const width = getCaptionLineMeasure(text);
  if (width <= room) return text ? [text] : [];
  return (
    layoutPhraseLines(text, Math.max(room * LONGER_ROW, width * LONGER_ROW), 2, true) ??
    layoutPhraseLines(text, width, 2, true) ?? [text]
  );
}
