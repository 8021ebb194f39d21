/** Effects place their shapes with a fixed random seed, so that the stage and every export look the same. */

/** Returns the next number from 0 up to 1. A drawing depends on the order of these calls. */
export type Random = () => number;
export type Range = readonly [low: number, high: number];

/** An FNV-1a hash of the text's code points. */
export function seedFrom(text = ''): number {
  let hash = 2166136261;
  for (const letter of text) hash = Math.imul(hash ^ letter.codePointAt(0)!, 16777619);
  return hash >>> 0;
}

/** The Mulberry32 generator. */
export function seededRandom(seed: number): Random {
  let state = seed >>> 0;
  return () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

export const lerp = (from: number, to: number, share: number) => from + (to - from) * share;

export const between = (random: Random, [low, high]: Range) => lerp(low, high, random());

export const pick = <Item>(random: Random, list: readonly Item[]) =>
  list[Math.floor(random() * list.length)]!;
