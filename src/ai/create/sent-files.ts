/**
 * Remembers under which address the server keeps an uploaded file. A request that is repeated after a lost answer, also
 * in a later run, then names the same address.
 */
import { createHash } from 'node:crypto';
import { KEPT_MS } from '#server/orders/order-store.ts';
import { asRecord } from '#shared/record.ts';
import { createJsonFile } from '../made/json-file.ts';

interface SentFile {
  /** Identifies the user, the use and the content. */
  key: string;
  url: string;
  /** When it was uploaded, in milliseconds. */
  at: number;
}

export type SentFiles = ReturnType<typeof createSentFiles>;

export function createSentFiles(filePath: string, account: () => string | null, now = Date.now) {
  const { inTurn, write, idle } = createJsonFile(filePath, ({ items }) => Array.isArray(items));
  const keyOf = (use: string, bytes: Uint8Array) =>
    createHash('sha256').update(`${account()} ${use} `).update(bytes).digest('hex');

  function isKept(value: unknown): value is SentFile {
    const { key, url, at } = asRecord(value) ?? {};
    const isWhole = typeof key === 'string' && typeof url === 'string' && typeof at === 'number';
    return isWhole && now() - at < KEPT_MS;
  }
  const keptOf = (root: Record<string, unknown> | null) => ((root?.items ?? []) as unknown[]).filter(isKept);

  return {
    async urlOf(use: string, bytes: Uint8Array): Promise<string | undefined> {
      const key = keyOf(use, bytes);
      return (await inTurn(keptOf)).find((sent) => sent.key === key)?.url;
    },
    async add(use: string, bytes: Uint8Array, url: string): Promise<void> {
      const sent = { key: keyOf(use, bytes), url, at: now() };
      await inTurn((root) => root !== null && write({ items: [...keptOf(root), sent] }));
    },
    idle,
  };
}
