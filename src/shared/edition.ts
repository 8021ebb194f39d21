/**
 * The same code ships as two editions. The shell, or the page's entry file, sets the edition once before anything else
 * runs; all other code only reads it.
 */
export const FLAVORS = ['pomka', 'church'] as const;
export type Flavor = (typeof FLAVORS)[number];

let fixed: Flavor = 'pomka';

/** Any value that isn't exactly the name of an edition means the default edition. */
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
