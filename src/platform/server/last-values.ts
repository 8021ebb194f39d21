import { readFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import { replaceFile } from '#kit/atomic-file.ts';
import type { KeptValue } from '../page/messages.ts';

/** The browser has surely written a value after this time, in milliseconds. */
const WRITTEN_MS = 5 * 60_000;
/** The time between two writes of the file, in milliseconds. */
const PAUSE_MS = 250;

function readValues(file: string): KeptValue[] {
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    return [];
  }
}

/** Has the values on the disk that the page stored last and the browser may not have written yet. */
export function createLastValues(file: string) {
  const values = new Map(readValues(file).map((value) => [value.key, value]));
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
    keep({ key, text, at }: KeptValue): void {
      values.delete(key);
      values.set(key, { key, text, at });
      for (const old of values.values()) if (old.at < at - WRITTEN_MS) values.delete(old.key);
      hasNew = true;
      void write();
    },
  };
}
