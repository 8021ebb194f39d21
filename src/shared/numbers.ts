/** A finite number from a loose value: numbers, and texts that hold nothing but a number. Anything else is null. */
export function finiteNumber(value: unknown): number | null {
  if (typeof value === 'number') return Number.isFinite(value) ? value : null;
  if (typeof value !== 'string' || value.trim() === '') return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
}

/**
 * A loose value read as a number, for settings that may have come as text: blank texts and null count as 0,
 * true as 1. What spells no number, lists and records included, is NaN.
 */
export function looseNumber(value: unknown): number {
  return typeof value === 'object' && value !== null ? Number.NaN : Number(value);
}

export function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value));
}

/** For measures that are unknown when they are missing or 0. */
export function positiveOr(value: number | null | undefined, fallback: number): number {
  return value && value > 0 ? value : fallback;
}

/** Rounds with halves up and never answers -0, which would reach ffmpeg and subtitle files as "-0". */
export function roundTo(value: number, decimals = 0): number {
  const factor = 10 ** decimals;
  return Math.round(value * factor) / factor + 0;
}

/** The middle value; of an even count the mean of the two middle ones. */
export function median(values: readonly number[]): number {
  return middleOf(values.toSorted((one, other) => one - other));
}

const middleOf = (sorted: readonly number[]) =>
  (sorted[(sorted.length - 1) >> 1]! + sorted[sorted.length >> 1]!) / 2;

/** For a list that grows: to sort a long one anew for each of its values takes seconds. */
export function growingMedian() {
  const sorted: number[] = [];
  return {
    median: () => middleOf(sorted),
    add(value: number): void {
      let [from, to] = [0, sorted.length];
      while (from < to) {
        const middle = (from + to) >> 1;
        if (sorted[middle]! <= value) from = middle + 1;
        else to = middle;
      }
      sorted.splice(from, 0, value);
    },
  };
}

/** Always with this many decimals, halves up. */
export function fixedText(value: number, decimals: number): string {
  return roundTo(value, decimals).toFixed(decimals);
}

/**
 * The shortest plain decimal text of a number. ffmpeg refuses exponents, and a start left over from a
 * subtraction is easily 5.5e-17.
 */
export function decimalText(value: number): string {
  const text = String(value + 0);
  if (!text.includes('e')) return text;
  return value.toFixed(20).replace(/0+$/, '').replace(/\.$/, '').replace(/^-0$/, '0');
}
