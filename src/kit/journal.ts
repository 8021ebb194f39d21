/**
 * Keeps a large record in a file. The first write of a run stores all of it, and each later one adds a line with what has
 * changed. Otherwise a typed letter would write all pictures beside it again.
 */
import { appendFile } from 'node:fs/promises';
import { changeBetween, withChange } from '#shared/changes.ts';
import { asRecord } from '#shared/record.ts';
import { flushFile, replaceFile } from './atomic-file.ts';
import { keepSpareCopy, readOrSpare } from './spare-copy.ts';

type Fields = Record<string, unknown>;

/** Returns the record up to the first damaged line, such as the last one after a power failure. */
function recordIn(text: string): Fields | null {
  let record: Fields | null = null;
  try {
    const [whole, ...changes] = text.split('\n');
    record = asRecord(JSON.parse(whole!));
    for (const change of changes) record = asRecord(withChange(record, JSON.parse(change)));
  } catch {}
  return record;
}

export function createJournal(path: string) {
  /** What the file holds. Null until it is written, and while it may end in a part of a line. */
  let stored: Fields | null = null;
  /** This many letters may be added before the record is written whole again. */
  let room = 0;

  return {
    /** Returns null for a record that is missing or damaged. Rejects when it can't be read now. */
    read: () => readOrSpare(path, recordIn),

    /** Each write must wait for the one before. */
    async write(record: Fields): Promise<void> {
      const change = stored && changeBetween(stored, record);
      const line = `\n${JSON.stringify(change)}`;
      stored = null;
      if (change && line.length <= room) {
        await appendFile(path, line);
        await flushFile(path);
        room -= line.length;
      } else {
        const whole = JSON.stringify(record);
        await replaceFile(path, whole, { mode: 0o600 });
        await keepSpareCopy(path);
        room = whole.length;
      }
      stored = record;
    },
  };
}
