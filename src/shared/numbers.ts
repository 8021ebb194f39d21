/** Reads a number or a text that holds nothing but a number. Anything else is null. */
export function finiteNumber(value: unknown): number | null {
  if (typeof value === 'number') return Number.isFinite(value) ? value : null;
  if (typeof value !== 'string' || value.trim() === '') return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
}

/**
 * Reads a setting that may have been stored as text: blank texts and null count as 0, true as 1. Other texts, lists and
 * records are NaN.
 */
export function looseNumber(value: unknown): number {
  return typeof value === 'object' && value !== null ? Number.NaN : Number(value);
}

export function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value));
}

/** The value, or the fallback when it is missing, 0 or negative. */
export function positiveOr(value: number | null | undefined, fallback: number): number {
  return value && value > 0 ? value : fallback;
}

/** Rounds with halves up. Never returns -0, which ffmpeg and subtitle files would get as "-0". */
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

/** The median of a list that grows. Sorting a long list again for each new value would take seconds. */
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

/** A number as text with exactly this many decimals, halves rounded up. */
export function fixedText(value: number, decimals: number): string {
  return roundTo(value, decimals).toFixed(decimals);
}

/**
 * The shortest decimal text of a number, without an exponent. ffmpeg refuses exponents, and a subtraction easily leaves
 * 5.5e-17.
 */
export function decimalText(value: number): string {
  const text = String(value + 0);
  if (!text.includes('e')) return text;
  return value.toFixed(20).replace(/0+$/, '').replace(/\.$/, '').replace(/^-0$/, '0');
}

/** A number as people read it, with commas between thousands. */
export const groupedText = (value: number): string =>
  value.toLocaleString('ko', { maximumFractionDigits: 10 });
