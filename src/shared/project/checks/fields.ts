// Cleans stored records by tables with one function for each field. It returns the clean value, or null for an invalid
// one. Unknown fields are dropped.
import { roundTo } from '../../numbers.ts';
import { asRecord } from '../../record.ts';

export type Clean<Value> = (value: unknown) => Value | null;
export type FieldTable<Record_> = { [Key in keyof Record_]-?: Clean<NonNullable<Record_[Key]>> };

export function oneOf<Item>(list: readonly Item[]): Clean<Item> {
  return (value) => (list.includes(value as Item) ? (value as Item) : null);
}

/** Accepts finite numbers from `min` to `max`, both included. */
export function between(min: number, max: number, decimals?: number): Clean<number> {
  return (value) => {
    if (typeof value !== 'number' || !Number.isFinite(value) || value < min || value > max) return null;
    return decimals === undefined ? value : roundTo(value, decimals);
  };
}

export const anyNumber = between(Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY);

export function integer(min: number, max = Number.MAX_SAFE_INTEGER): Clean<number> {
  return (value) =>
    Number.isInteger(value) && (value as number) >= min && (value as number) <= max
      ? (value as number)
      : null;
}

/** Accepts texts with `min` to `max` characters; `text(1)` accepts any text that isn't empty. */
export function text(min = 0, max = Number.POSITIVE_INFINITY): Clean<string> {
  return (value) => (typeof value === 'string' && value.length >= min && value.length <= max ? value : null);
}

export const flag: Clean<boolean> = (value) => (typeof value === 'boolean' ? value : null);
export const onlyTrue: Clean<true> = (value) => (value === true ? true : null);

/** Accepts values that pass a test, and returns them unchanged. */
export function passing<Value>(test: (value: unknown) => value is Value): Clean<Value> {
  return (value) => (test(value) ? value : null);
}

/** Accepts a list and drops its invalid items. */
export function listOf<Item>(clean: Clean<Item>, max = Number.POSITIVE_INFINITY): Clean<Item[]> {
  return (value) =>
    Array.isArray(value)
      ? value
          .map(clean)
          .filter((item) => item !== null)
          .slice(0, max)
      : null;
}

export function notEmpty<Item>(clean: Clean<Item[]>): Clean<Item[]> {
  return (value) => {
    const items = clean(value);
    return items && items.length > 0 ? items : null;
  };
}

interface RecordRules<Record_> {
  /** A record without these fields is invalid. */
  required?: readonly (keyof Record_)[];
  /** An invalid value in one of these fields makes the record invalid. In other fields only the value is dropped. */
  strict?: readonly (keyof Record_)[] | 'all';
}

export function recordOf<Record_ extends object>(
  fields: FieldTable<Record_>,
  { required = [], strict = [] }: RecordRules<Record_> = {},
): Clean<Record_> {
  return (value) => {
    const record = asRecord(value);
    if (!record) return null;
    const clean: Partial<Record_> = {};
    for (const key in fields) {
      if (record[key] === undefined) continue;
      const kept = fields[key](record[key]);
      if (kept !== null) clean[key] = kept;
      else if (strict === 'all' || strict.includes(key)) return null;
    }
    return required.every((key) => key in clean) ? (clean as Record_) : null;
  };
}

/** Applies a patch to a record. Undefined or null removes the stored field. */
export function patched<Record_ extends object>(record: Record_, patch: object | undefined): Record_ {
  const fields = Object.entries({ ...record, ...patch });
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined && value !== null)) as Record_;
}

/** Applies a patch like `patched`, after cleaning each field. An invalid value leaves the stored one unchanged. */
export function mergeFields<Record_ extends object>(
  record: Record_,
  patch: object | undefined,
  fields: Partial<FieldTable<Record_>>,
): Record_ {
  let merged = record;
  for (const [name, value] of Object.entries(patch ?? {})) {
    const key = name as keyof Record_;
    const clean = Object.hasOwn(fields, name) ? fields[key] : undefined;
    if (!clean) continue;
    const removed = value === undefined || value === null;
    const next = removed ? undefined : clean(value);
    if (next === null || same(next, merged[key])) continue;
    merged = { ...merged, [key]: next };
    if (removed) delete merged[key];
  }
  return merged;
}

/** Compares two plain values deeply. An undefined field counts as absent. */
export function same(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true;
  if (typeof one !== 'object' || typeof other !== 'object' || !one || !other) return false;
  if (Array.isArray(one) || Array.isArray(other)) {
    if (!Array.isArray(one) || !Array.isArray(other) || one.length !== other.length) return false;
    for (let place = 0; place < one.length; place++) if (!same(one[place], other[place])) return false;
    return true;
  }
  const left = one as Record<string, unknown>;
  const right = other as Record<string, unknown>;
  for (const key in left) if (!same(left[key], right[key])) return false;
  for (const key in right) if (right[key] !== undefined && left[key] === undefined) return false;
  return true;
}
