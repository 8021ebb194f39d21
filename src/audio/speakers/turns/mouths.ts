// Reads how much the mouths of two people move, as measured by the face tracking.
import { roundTo } from '#shared/numbers.ts';
import { liesIn, type Range } from '../ranges.ts';
import { meanOf } from '../vectors.ts';

/** 0 is the person on the left. */
export type Person = 0 | 1;
export type Who = Person | 'both';
export const PEOPLE = [0, 1] as const;

/** Rows of [t, cx, cy, h, who, mouth, head], four per second for each person. */
export type PeopleRows = readonly (readonly number[])[];

export interface Mouth {
  t: number;
  /** Height of the face. */
  h: number;
  who: Person;
  mouth: number;
  head?: number;
}

export const mouthsOf = (rows: PeopleRows): Mouth[] =>
  rows.flatMap(([t, , , h = Number.NaN, who, mouth, head]) =>
    (who === 0 || who === 1) && Number.isFinite(t) && Number.isFinite(mouth)
      ? [{ t: t!, h, who, mouth: mouth!, head } as const]
      : [],
  );

export const mouthsIn = (mouths: readonly Mouth[], range: Range) =>
  mouths.filter(({ t }) => liesIn(t, range));

export const hasHead = (mouths: readonly Mouth[]) =>
  mouths.length > 0 && mouths.every(({ head }) => Number.isFinite(head));

export const scoresOf = (mouths: readonly Mouth[], person: Person) =>
  mouths.filter(({ who }) => who === person).map(({ mouth }) => mouth);

export function meanScore(scores: readonly number[]): number | null {
  const mean = meanOf(scores);
  return mean === null ? null : roundTo(mean, 4);
}

export const relativeDifference = (one: number, other: number) =>
  Math.max(one, other) > 0 ? (one - other) / Math.max(one, other) : 0;
