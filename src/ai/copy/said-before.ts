/** Tells whether what was written for a clip is still true after the clip was changed, or for another clip. */
import { NUMERAL } from '#captions/korean-breaks.ts';
import { isAlike } from '#editing/proposals/hook-lines.ts';
import { titleFor } from '#editing/script/follow-words.ts';
import { bareWord, splitParticle } from '#shared/particles.ts';
import { same } from '#shared/project/checks/fields.ts';
import { asRecord, listOf } from '#shared/record.ts';
import {
  type Amount,
  amountsIn,
  numbersIn,
  pricesIn,
  replacePrices,
  saysPrice,
  withoutNumbers,
  withPrice,
} from '#shared/scratch/prices.ts';

export interface CopyPlace {
  /** The words of the clip without their particles, and its numbers. Orders of earlier versions lack them. */
  words?: readonly string[];
  /** The lines for which texts on the picture or the thumbnail are written, and when they start. */
  lines?: readonly string[];
  times?: readonly number[];
  /** What stays the same when the user changes his clip and asks again. */
  [wish: string]: unknown;
}

export function wordsIn(text: string): string[] {
  const stems = text.split(/\s+/).map((word) => splitParticle(bareWord(word)).stem);
  return [...new Set([...stems, ...numbersIn(text)])].filter(Boolean);
}

const wishIn = (place: unknown) => ({
  ...asRecord(place),
  words: undefined,
  lines: undefined,
  times: undefined,
});
export const isSameWish = (one: unknown, other: unknown) => same(wishIn(one), wishIn(other));

/** 만 원 is one price and two words. */
const isNumber = (word: string) =>
  /\d/.test(word) || NUMERAL.test(word) || [`${word} 원`, `만 ${word}`].some(saysPrice);
/** What a price can be written with. 세 and 둘 count other things. */
const IN_PRICE = /[\d십백천만억원]/;
/** Also a price that is part of another word, as in 만원템 and 만원의 행복. */
const PRICE_IN_WORDS = /[십백천만억] ?원/;

/** Two lines keep their distance when one of them is corrected, up to this many seconds. */
const SAME_DISTANCE = 0.02;

/**
 * Returns the present place of each earlier line, or null if it is gone. The cuts may have been moved, and the lines
 * corrected.
 */
function presentPlaces({ lines: was = [], times: then = [] }: CopyPlace, now: CopyPlace): (number | null)[] {
  const [lines, times] = [now.lines!, now.times!];
  const free = new Set(lines.keys());
  const places = was.map((text) => {
    const place = [...free].find((at) => lines[at] === text) ?? null;
    if (place !== null) free.delete(place);
    return place;
  });
  const follow = (at: number, neighbour: number) => {
    // The clip's start stands before its first line.
    const beside = neighbour < 0 ? -1 : places[neighbour];
    if (places[at] !== null || beside === null || beside === undefined) return;
    const place = beside + at - neighbour;
    const distance = (all: readonly number[], one: number, other: number) => all[one]! - (all[other] ?? 0);
    const isSame = Math.abs(distance(times, place, beside) - distance(then, at, neighbour)) < SAME_DISTANCE;
    // In a film that was made anew, the voice has said the corrected line with other pauses.
    const isCorrected = () => isAlike(withoutNumbers(was[at]!), withoutNumbers(lines[place] ?? ''));
    if ((isSame || isCorrected()) && free.delete(place)) places[at] = place;
  };
  for (const at of was.keys()) follow(at, at - 1);
  for (const at of [...was.keys()].reverse()) follow(at, at + 1);
  return places;
}

/** The price that the user has corrected, before and now, or null when more than one number has changed. */
function correctedPrice({ words: before = [] }: CopyPlace, { words = [] }: CopyPlace): number[] | null {
  const changed = [
    [before, words],
    [words, before],
  ].map(([one = [], other = []]) => one.filter((word) => /^\d+$/.test(word) && !other.includes(word)));
  const prices = pricesIn([...before, ...words].join('\n')).map(({ value }) => `${value}`);
  // Of 만 원, the words are no price any more. What it has become is one.
  const isPrice = changed.flat().some((word) => prices.includes(word));
  return isPrice && changed.every(({ length }) => length === 1) ? changed.flat().map(Number) : null;
}

/** Tells how texts follow what the user has corrected since. */
function correctionsOf(was: CopyPlace, now: CopyPlace) {
  const words = now.words!;
  const gone = was.words!.filter((word) => !words.includes(word));
  const price = correctedPrice(was, now);
  return {
    /** Whether a number is gone that can't be corrected. */
    isNumberGone: gone.some((word) => isNumber(word) && !(price && IN_PRICE.test(word))),
    /** Returns null for a text that says what the clip no longer says. */
    follow(text: string): string | null {
      if (gone.some((word) => !isNumber(word) && text.includes(word))) return null;
      if (!price) return text;
      const [old, own] = price as [number, number];
      const latest = withPrice(text, old, own);
      const isWrong = ({ value, won }: Amount) => value === old || (won && !words.includes(`${value}`));
      const isUnread = PRICE_IN_WORDS.test(replacePrices(latest, () => ' '));
      return isUnread || amountsIn(latest).some(isWrong) ? null : latest;
    },
  };
}
type Corrections = ReturnType<typeof correctionsOf>;

/** Where the words of a text for the picture or the thumbnail stand. */
const TEXT_FIELDS = ['text', 'line1', 'line2'];

/**
 * Lays texts for single scenes where their lines are now, and corrects them as the user has corrected these lines. Both would
 * also have happened if they had arrived before. Those that still say what is gone are left out.
 */
function textsFor(now: CopyPlace, was: CopyPlace, texts: unknown, { isNumberGone, follow }: Corrections) {
  const { lines = [], times = [] } = was;
  const places = presentPlaces(was, now);
  const corrections = lines.flatMap((before, at) =>
    places[at] === null ? [] : { before, text: now.lines![places[at]!]! },
  );
  const isKnown = (word: string) => !isNumber(word) || now.words!.includes(word);
  function corrected(text: string): string | null {
    const latest = follow(titleFor(text, corrections));
    return latest && (!isNumberGone || wordsIn(latest).every(isKnown)) ? latest : null;
  }
  return listOf(texts).flatMap((row) => {
    const { at, ...rest } = asRecord(row) ?? {};
    // The cuts may play in another order than in their source.
    const line = Math.max(0, times.lastIndexOf(Math.max(...times.filter((time) => time <= Number(at)))));
    const place = places[line] ?? null;
    const said = Object.entries(rest).filter(([name, text]) => TEXT_FIELDS.includes(name) && text);
    const latest = said.map(([name, text]) => [name, corrected(String(text))]);
    if (place === null || latest.length === 0 || latest.some(([, text]) => text === null)) return [];
    const movedTo = Math.max(0, now.times![place]! + Number(at) - times[line]!);
    return { ...rest, ...Object.fromEntries(latest), at: movedTo };
  });
}

/** Returns null if one of the answer's texts can't follow. */
function withCorrections(answer: object, { isNumberGone, follow }: Corrections): object | null {
  let isSaid = !isNumberGone;
  const latest = JSON.parse(JSON.stringify(answer), (_name, value) => {
    if (typeof value !== 'string') return value;
    const text = follow(value);
    isSaid &&= text !== null;
    return text;
  });
  return isSaid ? latest : null;
}

/**
 * Returns what an answer is worth for the clip as it is now, or null if another one must be written. It mustn't say what the
 * clip no longer says. A number can be written in many ways.
 */
export function latestOf(answer: Record<string, unknown>, was: CopyPlace, now: CopyPlace): object | null {
  const corrections = was.words && correctionsOf(was, now);
  if (corrections && was.lines) {
    // The list of these texts is called like their kind.
    const kind = String(now.kind);
    const texts = textsFor(now, was, answer[kind], corrections);
    return texts.length > 0 ? { ...answer, [kind]: texts } : null;
  }
  const latest = corrections && withCorrections(answer, corrections);
  // The choice of music says nothing in the film. Only its reason may name what was corrected.
  return latest ?? (now.kind === 'bgm' ? { ...answer, reason: undefined } : null);
}

const SAME_SHARE = 0.75;

/** Whether two texts share so many of their words that one is the other with a correction. Their numbers may all differ. */
export function sayTheSame(...texts: [readonly string[], readonly string[]]): boolean {
  const [one, other] = texts.map((words) => new Set(words.filter((word) => !/\d/.test(word))));
  const shared = [...one!].filter((word) => other!.has(word)).length;
  return shared >= SAME_SHARE * Math.max(one!.size, other!.size);
}

/**
 * Recognises what was written for the same words and is as true for this clip, such as a copy or one of a corrected film.
 */
export const saidBefore =
  (now: CopyPlace) =>
  (place: unknown, answer: unknown): unknown => {
    const [was, told] = [place as CopyPlace, asRecord(answer)];
    const isWished = isSameWish({ ...was, madeFor: now.madeFor }, now);
    const isSame = told && isWished && was.words && sayTheSame(was.words, now.words!);
    return isSame && latestOf(told, was, now) ? was : null;
  };
