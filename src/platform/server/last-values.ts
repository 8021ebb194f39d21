import { readFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import { replaceFile } from '#kit/atomic-file.ts';
import type { KeptValue } from '../page/messages.ts';

/** The browser has surely written a value after this time, in milliseconds. */
const WRITTEN_MS = 5 * 60_000;
/** The time between two writes of the file, in milliseconds. */
const PAUSE_MS = 250;

const idOf = ({ origin, key }: KeptValue) => `${origin} ${key}`;

/** A damaged file counts as none. */
function readValues(file: string): Map<string, KeptValue> {
  try {
    const values: KeptValue[] = JSON.parse(readFileSync(file, 'utf8'));
    return new Map(values.map((value) => [idOf(value), value]));
  } catch {
    return new Map();
  }
}

/** Has the values on the disk that the page stored last and the browser may not have written yet. */
export function createLastValues(file: string) {
  const values = readValues(file);
  let hasNew = false;
  let isWriting = false;

  async function write(): Promise<void> {
    if (isWriting) return;
    isWriting = true;
    while (hasNew) {
      hasNew = false;
      // Values that couldn't be written are at least in the browser.
      await replaceFile(file, JSON.stringify([...values.values()]), { mode: 0o600 }).catch(() => {});
      await pause(PAUSE_MS, undefined, { ref: false });
    }
    isWriting = false;
  }

  return {
    /** The oldest comes first. */
    all: () => [...values.values()],
    keep({ origin, key, text, at }: KeptValue): void {
      const value = { origin, key, text, at };
      values.delete(idOf(value));
      values.set(idOf(value), value);
      for (const [id, old] of values) if (old.at < at - WRITTEN_MS) values.delete(id);
      hasNew = true;
      void write();
    },
  };
}
