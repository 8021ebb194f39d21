/**
 * One code base ships as two editions. The shell, or the page's entry, fixes the edition once before anything
 * else runs; every other part only asks.
 */
export const FLAVORS = ['pomka', 'church'] as const;
export type Flavor = (typeof FLAVORS)[number];

let fixed: Flavor = 'pomka';

/** Anything that is not exactly the name of an edition means the default one. */
export function normalizeFlavor(value: unknown): Flavor {
  return FLAVORS.find((flavor) => flavor === value) ?? 'pomka';
}

export function fixFlavor(flavor: unknown): void {
  fixed = normalizeFlavor(flavor);
}

export function currentFlavor(): Flavor {
  return fixed;
}

export function isChurch(): boolean {
  return fixed === 'church';
}
