import { createJournal } from '#kit/journal.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import type { KeptValue } from '../page/messages.ts';

export type KeptValues = ReturnType<typeof createKeptValues>;

/** All that the page keeps on this computer. The browser's own storage belongs to one port, which may be taken next time. */
export function createKeptValues(path: string) {
  const journal = createJournal(path);
  const inTurn = createSerialQueue();
  let values: Readonly<Record<string, string>> = {};
  let written = values;
  /** A file that can't be read now may be whole, so nothing is written over it. */
  let mayWrite = true;
  const begun = journal.read().then(
    (kept) => {
      values = written = (kept ?? {}) as Record<string, string>;
    },
    () => {
      mayWrite = false;
    },
  );

  async function write(): Promise<void> {
    const newest = values;
    if (newest === written || !mayWrite) return;
    await journal.write(newest);
    written = newest;
  }
  /** What a full disk refuses is written with the next value. */
  const writeSoon = () => inTurn(write).catch(() => {});

  return {
    async all(): Promise<Readonly<Record<string, string>>> {
      await begun;
      return values;
    },
    keep({ key, text }: KeptValue): void {
      const { [key]: _, ...others } = values;
      values = text === null ? others : { ...others, [key]: text };
      void writeSoon();
    },
    /** Resolves when everything is on the disk that it takes. */
    idle: writeSoon,
  };
}
