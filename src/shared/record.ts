/** A value that came over a boundary, as a record whose fields may be read; null for anything else. */
export function asRecord(value: unknown): Record<string, unknown> | null {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
    ? (value as Record<string, unknown>)
    : null;
}

/** The same for a list: empty for anything else. */
export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** The same for a text, of which no more than `max` characters are taken. */
export const textUpTo = (value: unknown, max: number): string =>
  typeof value === 'string' ? value.slice(0, max) : '';
