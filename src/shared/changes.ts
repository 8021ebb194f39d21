// Sends a large record across the bridge as the changes since its last version. Packing a whole long project takes
// several frames; finding the changes takes almost no time, since unedited parts are the same objects.
import { same } from './project/checks/fields.ts';
import { asRecord } from './record.ts';

type Change =
  /** The new value. Without one, the field is removed. */
  | { value?: unknown }
  | { fields: [name: string, change: Change][] }
  | { items: [place: number, change: Change][] }
  | { at: number; remove: number; insert: unknown[] };

/** One version of a record, described by its changes since the version before. */
export interface Revision {
  /** The name of the version that the change starts from; null when the change holds the whole record. */
  base: string | null;
  name: string;
  /** Null when nothing has changed. */
  change: Change | null;
}

export interface Version {
  name: string;
  value: unknown;
}

/** The reason a receiver gives when it doesn't have the version that a revision starts from. */
export const UNKNOWN_BASE = 'unknown-base';

/** Returns null when nothing has changed. */
export function changeBetween(before: unknown, after: unknown): Change | null {
  if (Object.is(before, after)) return null;
  if (Array.isArray(before) && Array.isArray(after)) return listChange(before, after);
  const [was, is] = [asRecord(before), asRecord(after)];
  if (!was || !is) return { value: after };
  const fields: [string, Change][] = [];
  for (const name in is) {
    const change = changeBetween(was[name], is[name]);
    if (change) fields.push([name, change]);
  }
  for (const name in was) if (!(name in is)) fields.push([name, { value: undefined }]);
  return fields.length > 0 ? { fields } : null;
}

function listChange(before: readonly unknown[], after: readonly unknown[]): Change | null {
  if (before.length === after.length) {
    const items: [number, Change][] = [];
    for (let place = 0; place < after.length; place++) {
      const change = changeBetween(before[place], after[place]);
      if (change) items.push([place, change]);
    }
    return items.length > 0 ? { items } : null;
  }
  const shorter = Math.min(before.length, after.length);
  let [head, tail] = [0, 0];
  while (head < shorter && same(before[head], after[head])) head++;
  while (head + tail < shorter && same(before.at(-1 - tail), after.at(-1 - tail))) tail++;
  return { at: head, remove: before.length - head - tail, insert: after.slice(head, after.length - tail) };
}

/**
 * Returns the value with the change applied, and leaves `before` as it is. Throws when the change doesn't fit the
 * value.
 */
export function withChange(before: unknown, change: Change): unknown {
  if ('fields' in change) {
    const fields = { ...asRecord(before)! };
    for (const [name, own] of change.fields) {
      fields[name] = withChange(fields[name], own);
      if (fields[name] === undefined) delete fields[name];
    }
    return fields;
  }
  const list = before as unknown[];
  if ('at' in change)
    return list.slice(0, change.at).concat(change.insert, list.slice(change.at + change.remove));
  if (!('items' in change)) return change.value;
  const items = new Map(change.items);
  return list.map((item, place) => (items.has(place) ? withChange(item, items.get(place)!) : item));
}

/**
 * Applies a revision from the page to the version that the core holds. Returns null when it starts from another
 * version.
 */
export function revised(held: Version | null, sent: unknown): Version | null {
  const { base, name, change } = (asRecord(sent) ?? {}) as Partial<Revision>;
  if (typeof name !== 'string' || (base !== null && base !== held?.name)) return null;
  const before = base === null ? undefined : held?.value;
  try {
    return { name, value: change ? withChange(before, change) : before };
  } catch {
    return null;
  }
}

/**
 * Sends each value as a revision of the one before, in order. `shared` is a version that the receiver already has. A
 * receiver that lacks the base version gets the newest value whole.
 */
export function createRevisionSender<Answer>(
  ask: (revision: Revision) => Promise<Answer>,
  shared: Version | null = null,
): (value: unknown) => Promise<Answer> {
  let last = shared;
  const send = (value: unknown, base: Version | null) => {
    last = { name: crypto.randomUUID(), value };
    return ask({ base: base?.name ?? null, name: last.name, change: changeBetween(base?.value, value) });
  };
  return async (value) => {
    const answer = await send(value, last);
    return asRecord(answer)?.reason === UNKNOWN_BASE ? send(last!.value, null) : answer;
  };
}
