// Cleaning of stored records, one table per record: each field has a function that answers the clean value,
// or null when the value is of no use. Unknown fields never get through.
import { roundTo } from '../numbers.ts';
import { asRecord } from '../record.ts';

export type Clean<Value> = (value: unknown) => Value | null;
export type FieldTable<Record_> = { [Key in keyof Record_]-?: Clean<NonNullable<Record_[Key]>> };

export function oneOf<Item>(list: readonly Item[]): Clean<Item> {
  return (value) => (list.includes(value as Item) ? (value as Item) : null);
}

/** A finite number inside the range, ends included. */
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

/** A text of so many characters at the most; `text(1)` is any text that is not empty. */
export function text(min = 0, max = Number.POSITIVE_INFINITY): Clean<string> {
  return (value) => (typeof value === 'string' && value.length >= min && value.length <= max ? value : null);
}

export const flag: Clean<boolean> = (value) => (typeof value === 'boolean' ? value : null);
export const onlyTrue: Clean<true> = (value) => (value === true ? true : null);

/** A value that passes a test as it is. */
export function passing<Value>(test: (value: unknown) => value is Value): Clean<Value> {
  return (value) => (test(value) ? value : null);
}

/** Leaves out the items that are of no use. */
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
  /** Without them the record is useless. */
  required?: readonly (keyof Record_)[];
  /** A wrong value in one of these spoils the record; in any other it only drops the field. */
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

/** Lays a patch over a record: a key with undefined or null removes the stored field. */
export function patched<Record_ extends object>(record: Record_, patch: object | undefined): Record_ {
  const fields = Object.entries({ ...record, ...patch });
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined && value !== null)) as Record_;
}

/** As `patched`, each field through its own function; a useless value leaves the stored one as it was. */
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

/** Whether two plain values are equal through and through; a field that is undefined counts as absent. */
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
