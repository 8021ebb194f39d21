/** Tells what a lost text for a clip is worth once it arrives and the clip was changed. */
import { NUMERAL } from '#captions/korean-breaks.ts';
import { titleFor } from '#editing/script/follow-words.ts';
import { bareWord, splitParticle } from '#shared/particles.ts';
import { same } from '#shared/project/checks/fields.ts';
import { asRecord, listOf } from '#shared/record.ts';
import { numbersIn } from '#shared/scratch/prices.ts';

export interface CopyPlace {
  /** The words of the clip without their particles, and its numbers. */
  words: readonly string[];
  /** The lines for which texts on the picture are written, and when they start. */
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

const isNumber = (word: string) => /\d/.test(word) || NUMERAL.test(word);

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
    if (isSame && free.delete(place)) places[at] = place;
  };
  for (const at of was.keys()) follow(at, at - 1);
  for (const at of [...was.keys()].reverse()) follow(at, at + 1);
  return places;
}

/**
 * Lays texts on the picture where their lines are now, and corrects them as the user has corrected these lines. Both would
 * also have happened if they had arrived before. Those that still say what is gone are left out.
 */
function textsFor(now: CopyPlace, was: CopyPlace, texts: unknown, gone: readonly string[]) {
  const { lines = [], times = [] } = was;
  const places = presentPlaces(was, now);
  const corrections = lines.flatMap((before, at) =>
    places[at] === null ? [] : { before, text: now.lines![places[at]!]! },
  );
  const isNumberGone = gone.some(isNumber);
  const isSaid = (text: string) =>
    !gone.some((word) => !isNumber(word) && text.includes(word)) &&
    !(isNumberGone && wordsIn(text).some((word) => isNumber(word) && !now.words.includes(word)));
  return listOf(texts).flatMap((row) => {
    const { text, at, ...rest } = asRecord(row) ?? {};
    // The cuts may play in another order than in their source.
    const line = Math.max(0, times.lastIndexOf(Math.max(...times.filter((time) => time <= Number(at)))));
    const place = places[line] ?? null;
    const corrected = typeof text === 'string' ? titleFor(text, corrections) : '';
    if (place === null || !corrected || !isSaid(corrected)) return [];
    return { ...rest, text: corrected, at: Math.max(0, now.times![place]! + Number(at) - times[line]!) };
  });
}

/**
 * Returns what a lost answer is worth for the clip as it is now, or null if another one must be written. It mustn't say what
 * the clip no longer says. A number can be written in many ways.
 */
export function latestOf(answer: Record<string, unknown>, was: CopyPlace, now: CopyPlace): object | null {
  const gone = was.words.filter((word) => !now.words.includes(word));
  if (now.kind === 'texts') {
    const texts = textsFor(now, was, answer.texts, gone);
    return texts.length > 0 ? { ...answer, texts } : null;
  }
  const told = JSON.stringify(answer);
  if (!gone.some((word) => isNumber(word) || told.includes(word))) return answer;
  // The choice of music says nothing in the film. Only its reason may name what was corrected.
  return now.kind === 'bgm' ? { ...answer, reason: undefined } : null;
}
