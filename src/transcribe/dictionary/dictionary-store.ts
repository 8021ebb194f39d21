// Stores words that speech recognition often gets wrong, with the spelling that the user wants. All projects share one
// list.
import { createHash } from 'node:crypto';
import { mkdir, readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { unlessMissing } from '#kit/file-facts.ts';
import { rename } from '#kit/patient-files.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import type { DictionaryEntry } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';

const MAX_WORD = 64;
const MAX_ENTRIES = 500;
const KEY_LENGTH = 16;

export type DictionaryAnswer = OkAnswer<{ entries: DictionaryEntry[] }>;
export type DictionaryList = OkAnswer<{
  entries: DictionaryEntry[];
  /** Number of unusable entries in a file that was edited by hand. */
  dropped?: number;
  /** Depends only on the file's content, so that a notice that the user closed doesn't come back. */
  droppedKey?: string;
}>;

export type DictionaryStore = ReturnType<typeof createDictionaryStore>;

const isWord = (value: unknown): value is string =>
  typeof value === 'string' && value !== '' && value.length <= MAX_WORD && !/[\r\n\t]/.test(value);

function isEntry(value: unknown): value is DictionaryEntry {
  const { from, to, addedAt } = asRecord(value) ?? {};
  return isWord(from) && isWord(to) && from !== to && typeof addedAt === 'string';
}

interface ReadFile {
  entries: DictionaryEntry[];
  dropped: number;
  droppedKey?: string;
  /** True when the file contains something that couldn't be read. */
  isDamaged: boolean;
}

function readEntries(text: string): ReadFile {
  let list: unknown;
  try {
    list = asRecord(JSON.parse(text))?.entries;
  } catch {
    // An unreadable file is treated like one without a list.
  }
  if (!Array.isArray(list)) return { entries: [], dropped: 0, isDamaged: true };
  const entries = list.filter(isEntry);
  const dropped = list.length - entries.length;
  if (dropped === 0) return { entries, dropped, isDamaged: false };
  const droppedKey = createHash('sha256').update(text).digest('hex').slice(0, KEY_LENGTH);
  return { entries, dropped, droppedKey, isDamaged: true };
}

const EMPTY: ReadFile = { entries: [], dropped: 0, isDamaged: false };

export function createDictionaryStore({ filePath }: { filePath: string }) {
  /** Changes run one at a time, so that they don't overwrite each other. */
  const inTurn = createSerialQueue();

  /** Rejects when the file can't be read now, since it may be whole. */
  const read = async (): Promise<ReadFile> => {
    const text = await readFile(filePath, 'utf8').catch(unlessMissing);
    return text === null ? EMPTY : readEntries(text);
  };

  const write = async (entries: readonly DictionaryEntry[], isDamaged: boolean): Promise<void> => {
    // A damaged file is kept as a backup. If that fails, nothing is written.
    if (isDamaged) await rename(filePath, `${filePath}.bak`);
    await mkdir(dirname(filePath), { recursive: true });
    const content = `${JSON.stringify({ version: 1, entries }, null, 2)}\n`;
    await replaceFile(filePath, content, { temporaryPath: `${filePath}.tmp` });
  };

  return {
    async list(): Promise<DictionaryList> {
      const { entries, dropped, droppedKey } = await read().catch(() => EMPTY);
      return { ok: true, entries, ...(droppedKey && { dropped, droppedKey }) };
    },

    /** Replaces an existing entry for the same wrong word. */
    add: (entry: unknown): Promise<DictionaryAnswer> =>
      inTurn(async () => {
        if (!isEntry(entry)) return failed('invalid');
        const { entries, isDamaged } = await read();
        const others = entries.filter(({ from }) => from !== entry.from);
        if (others.length >= MAX_ENTRIES) return failed('limit');
        const next = [...others, entry];
        await write(next, isDamaged);
        return { ok: true, entries: next };
      }),

    remove: (from: unknown): Promise<DictionaryAnswer> =>
      inTurn(async () => {
        if (!isWord(from)) return failed('invalid');
        const { entries, isDamaged } = await read();
        const next = entries.filter((entry) => entry.from !== from);
        await write(next, isDamaged);
        return { ok: true, entries: next };
      }),
  };
}
