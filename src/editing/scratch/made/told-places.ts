// Numbers the places of a ranking and the steps of a method as the script tells them.
import type { ScratchPlan } from '#shared/scratch/plan.ts';
import { splitLabel } from '#shared/scratch/prices.ts';
import { oneLine } from '../text.ts';

const ONE_LINE_LETTERS = 14;
const NUMBERS = {
  rank: {
    said: /(\d+) ?위/,
    own: /^(?:\d+ ?위|\d+[.)](?!\d)|#\d+)[은는:.,]?\s*/,
    write: (place: number) => `${place}위`,
  },
  step: {
    said: /(\d+) ?(?:단계|번째)/,
    own: /^(?:\d+ ?단계|\d+[.)](?!\d)|#\d+)[은는:.,]?\s*/,
    write: (place: number) => `${place}.`,
  },
} as const;

/**
 * Uses the numbers that are said. When one is missing or said twice, the order of the scenes decides. A countdown ends
 * with the first place.
 */
function placesOf(said: readonly (number | undefined)[]): readonly number[] {
  const known = said.filter((place) => place !== undefined);
  if (new Set(known).size === said.length) return known;
  const up = said.map((_, index) => index + 1);
  const [rising, falling] = [up, up.toReversed()].map(
    (order) => said.filter((place, index) => place === order[index]).length,
  );
  return falling! > rising! ? up.toReversed() : up;
}

/** `at` is the scene that tells the place. Numbers that nobody says are derived from the others. */
export function toldPlaces(
  { scenes }: ScratchPlan,
  kind: keyof typeof NUMBERS,
): { at: number; text: string }[] {
  const { said, own, write } = NUMBERS[kind];
  const told = scenes.flatMap(({ card, text }, at) => {
    const label = card?.kind === kind ? oneLine(card.label) : '';
    const number = (said.exec(label) ?? said.exec(text))?.[1];
    return label ? [{ at, label, number: number ? Number(number) : undefined }] : [];
  });
  if (told.length < 2) return [];
  const places = placesOf(told.map(({ number }) => number));
  return told.map(({ at, label }, index) => {
    const text = `${write(places[index]!)} ${label.replace(own, '')}`.trim();
    return { at, text: text.length > ONE_LINE_LETTERS ? splitLabel(text).join('\n') : text };
  });
}
