// Numbers the places of a ranking and the steps of a method as the script tells them.
import { COUNTERS } from '#shared/amounts.ts';
import type { ScratchPlan } from '#shared/scratch/plan.ts';
import { oneLine } from '../text.ts';

const ORDINALS = ['첫', '두', '세', '네', '다섯', '여섯', '일곱', '여덟', '아홉', '열'];
const NATIVE = `(?:${ORDINALS.join('|')}) ?번째|첫째|둘째|셋째|넷째|다섯째`;

/** Numbers that name a place in any words: 3위, 3등, 세 번째, 셋째, TOP 3. In a method, 2번 may mean "twice". */
const PLACES = {
  rank: `\\d+ ?(?:위|등(?!급|분)|순위|번째)|(?:top|no\\.?|넘버) ?\\d+|${NATIVE}`,
  step: `\\d+ ?(?:단계|번째)|step ?\\d+|${NATIVE}`,
} as const;
/** Marks of a list in front of a label: 1. and 1) and #1 and ① and 1️⃣. */
const LIST_MARK = '\\d+[.)](?!\\d)|#\\d+|[①-⑩]|\\d\\ufe0f?\\u20e3';
/** A number without any sign, as in 1 씻기, but no amount, as in 2 큰술 넣기. */
const BARE_NUMBER = `\\d+ +(?!(?:${COUNTERS})(?!\\p{L}))(?=\\p{L})`;

const NUMBERS = {
  rank: { write: (place: number) => `${place}위`, alone: (place: number) => `${place}위` },
  step: { write: (place: number) => `${place}.`, alone: (place: number) => `${place}` },
} as const;

const said = (kind: keyof typeof PLACES, text: string) =>
  new RegExp(`(?<![\\d\\p{L}])(?:${PLACES[kind]})`, 'iu').exec(text)?.[0];

/** Returns 3 for 3위, 세 번째, 셋째 and ③. */
function placeOf(words: string | undefined): number | undefined {
  if (!words) return undefined;
  const digits = /\d+/.exec(words)?.[0];
  if (digits) return Number(digits);
  const circled = '①②③④⑤⑥⑦⑧⑨⑩'.indexOf(words[0]!);
  if (circled >= 0) return circled + 1;
  const native = ['첫', '둘두', '셋세', '넷네'].findIndex((signs) => signs.includes(words[0]!));
  return (native >= 0 ? native : ORDINALS.findIndex((word) => words.startsWith(word))) + 1;
}

/** The places of this many cards, from the first to the last and as a countdown. */
function ordersOf(count: number): [number[], number[]] {
  const up = Array.from({ length: count }, (_, index) => index + 1);
  return [up, up.toReversed()];
}

/**
 * Bare numbers in front of the labels are places, not amounts, when together they count the cards. An empty label leaves a
 * gap.
 */
function areCounted(labels: readonly string[]): boolean {
  const bare = new RegExp(`^${BARE_NUMBER}`, 'u');
  return ordersOf(labels.length).some((order) =>
    labels.every((label, index) => !label || Number(bare.exec(label)?.[0]) === order[index]),
  );
}

/**
 * Uses the numbers that are said. When one is missing or said twice, the order of the scenes decides. A countdown ends
 * with the first place.
 */
function placesOf(told: readonly (number | undefined)[]): readonly number[] {
  const known = told.filter((place) => place !== undefined);
  if (new Set(known).size === told.length) return known;
  const [up, down] = ordersOf(told.length);
  const matches = (order: readonly number[]) => told.filter((place, index) => place === order[index]).length;
  return matches(down) > matches(up) ? down : up;
}

export interface ToldPlace {
  /** The scene that tells the place. */
  at: number;
  /** The number and the name in one line. */
  text: string;
  /** The number in a row of its own. */
  number: string;
  /** What has this place. Empty when the label is only a number. */
  name: string;
}

/**
 * Numbers that nobody says are derived from the others. A card that lost its words
 * with its line still counts, so that the others keep their numbers.
 */
export function toldPlaces({ scenes }: ScratchPlan, kind: keyof typeof NUMBERS): ToldPlace[] {
  const cards = scenes.flatMap(({ card, text }, at) =>
    card?.kind === kind ? [{ at, label: oneLine(card.label), text }] : [],
  );
  if (cards.length < 2) return [];
  const marks = areCounted(cards.map(({ label }) => label)) ? `${LIST_MARK}|${BARE_NUMBER}` : LIST_MARK;
  const own = new RegExp(`^(?:${PLACES[kind]}|${marks})(?:[은는](?= |$))?[:.,)]*\\s*(?:[-–·:]\\s+)?`, 'iu');
  const told = cards.map(({ at, label, text }) => {
    const number = placeOf(own.exec(label)?.[0] ?? said(kind, label) ?? said(kind, text));
    return { at, label, number };
  });
  const places = placesOf(told.map(({ number }) => number));
  return told.flatMap(({ at, label }, index) => {
    if (!label) return [];
    const { write, alone } = NUMBERS[kind];
    const [place, name] = [places[index]!, label.replace(own, '')];
    return [{ at, text: `${write(place)} ${name}`.trim(), number: alone(place), name }];
  });
}
