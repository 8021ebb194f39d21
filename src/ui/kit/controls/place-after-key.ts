const STEPS: Record<string, number> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 };

/** Returns the index that a key selects in a group of controls that wraps at its ends; null for any other key. */
export function placeAfterKey(key: string, at: number, count: number): number | null {
  if (key === 'Home') return 0;
  if (key === 'End') return count - 1;
  return key in STEPS ? (at + STEPS[key]! + count) % count : null;
}
