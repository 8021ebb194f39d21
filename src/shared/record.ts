/** Reads a value from outside as a record with unknown fields; null for anything else. */
export function asRecord(value: unknown): Record<string, unknown> | null {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
    ? (value as Record<string, unknown>)
    : null;
}

/** Reads a value from outside as a list; empty for anything else. */
export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

export const isText = (value: unknown): value is string => typeof value === 'string';

export const isTextUpTo = (value: unknown, max: number): value is string =>
  isText(value) && value.length <= max;

export const isFilledUpTo = (value: unknown, max: number): value is string =>
  isTextUpTo(value, max) && value !== '';

/** Reads a text from outside; empty for anything else. */
export const textOf = (value: unknown): string => (isText(value) ? value : '');

/** Reads at most `max` characters of a value from outside; empty for anything but a text. */
export const textUpTo = (value: unknown, max: number): string => textOf(value).slice(0, max);
