import { plainText } from '#shared/letters.ts';

/**
 * Returns a request without the differences in its texts that mean nothing. Whoever presses again after adding a space or a
 * full stop wishes for the same.
 */
export function plainWish<Value>(wish: Value): Value {
  const plain = (value: unknown): unknown => {
    if (typeof value === 'string') return plainText(value);
    if (Array.isArray(value)) return value.map(plain);
    if (typeof value !== 'object' || value === null) return value;
    return Object.fromEntries(Object.entries(value).map(([key, each]) => [key, plain(each)]));
  };
  return plain(wish) as Value;
}
