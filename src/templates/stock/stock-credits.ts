import { mkdir, readFile } from 'node:fs/promises';
import { dirname, isAbsolute } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { rename } from '#kit/patient-files.ts';
import { RecentMap } from '#kit/recent-map.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { jsonOf } from '#server/http-call.ts';
import { asRecord } from '#shared/record.ts';
import { type CreditLine, isCreditLine } from '#shared/stock.ts';

const CREDITS_MAX = 10_000;

export type StockCredits = ReturnType<typeof createStockCredits>;

/** Stores who must be credited for a file in the library, by its path. */
export function createStockCredits(filePath: string) {
  const inTurn = createSerialQueue();

  /** Returns null for a file that must not be overwritten. */
  async function load(): Promise<Map<string, CreditLine> | null> {
    const lines = new RecentMap<string, CreditLine>(CREDITS_MAX);
    try {
      const items = asRecord(asRecord(jsonOf(await readFile(filePath, 'utf8')))?.items);
      if (!items) await rename(filePath, `${filePath}.bad`);
      for (const [path, line] of Object.entries(items ?? {})) {
        if (isAbsolute(path) && isCreditLine(line)) lines.set(path, line);
      }
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') return null;
    }
    return lines;
  }

  return {
    read: () => inTurn(async () => Object.fromEntries((await load()) ?? [])),

    /** Returns whether the credit was written. Rejects when the disk refuses. */
    put: (path: string, credit: CreditLine) =>
      inTurn(async () => {
        const lines = isAbsolute(path) && isCreditLine(credit) && (await load());
        if (!lines) return false;
        lines.set(path, credit);
        await mkdir(dirname(filePath), { recursive: true });
        await replaceFile(filePath, JSON.stringify({ version: 1, items: Object.fromEntries(lines) }));
        return true;
      }),
  };
}
