// Searches stock libraries through our server, which has their keys, and downloads files directly from them.
import { dirname, resolve } from 'node:path';
import { rm } from '#kit/patient-files.ts';
import { pruneFolder } from '#kit/prune-folder.ts';
import { RecentMap } from '#kit/recent-map.ts';
import { withTimeLimit } from '#kit/time-limit.ts';
import type { OwnServer } from '#server/own-server.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { asRecord } from '#shared/record.ts';
import {
  type CreditLine,
  creditOf,
  isStockItem,
  pickSearch,
  pickTarget,
  STOCK_PAGE_MAX,
  STOCK_SOURCES,
  type StockItem,
  type StockSource,
  stockKeyOf,
} from '#shared/stock.ts';
import type { StockProgress, StockSearchAnswer } from './requests.ts';
import { type DownloadOptions, download } from './stock-download.ts';

const TIMEOUT_MS = 20_000;
const PING_TIMEOUT_MS = 5000;
/** How long a download may send nothing. */
const STALL_MS = 60_000;
const LEFTOVER_AGE_MS = 15 * 60_000;
const HEALTH_KEEP = { keepMs: 5 * 60_000, failKeepMs: 30_000 };
const MAX_RESPONSE_BYTES = 512 * 1024;
const ITEMS_MAX = 48;
const REMEMBER_MAX = 600;
const REFUSALS: Record<number, string> = { 400: 'invalid', 401: 'auth', 404: 'off', 429: 'limit' };

/** `path` is a temporary file. The caller copies it and then passes it to `discard`. */
type Fetched = OkAnswer<{ path: string; item: StockItem; credit: CreditLine }>;
type FetchOptions = Pick<DownloadOptions, 'onProgress'>;

interface StockClientOptions extends Pick<DownloadOptions, 'downloadFetch' | 'tmpDir'> {
  server: Pick<OwnServer, 'call' | 'health'>;
}

export type StockClient = ReturnType<typeof createStockClient>;

/** None of its functions throws. */
export function createStockClient({ server, downloadFetch, tmpDir }: StockClientOptions) {
  /** Only items from a search result can be downloaded, so that callers can't provide an address. */
  const seen = new RecentMap<string, StockItem>(REMEMBER_MAX);
  let job: { key: string; hand: AbortController; answer: Promise<Fetched> } | null = null;

  async function sources(): Promise<StockSource[]> {
    const named = (await server.health(HEALTH_KEEP))?.stock;
    return STOCK_SOURCES.filter((source) => Array.isArray(named) && named.includes(source));
  }

  async function run(item: StockItem, hand: AbortController, { onProgress }: FetchOptions): Promise<Fetched> {
    const { signal } = hand;
    if (item.source === 'unsplash') {
      const json = { source: item.source, id: item.id };
      await server.call({ path: '/api/stock', json, bearer: 'optional', timeoutMs: PING_TIMEOUT_MS, signal });
    }
    const answer = await withTimeLimit(STALL_MS, signal, (limited, restart) => {
      const report = (progress: StockProgress) => {
        restart();
        onProgress?.(progress);
      };
      return download(item, { downloadFetch, tmpDir, signal: limited, onProgress: report });
    });
    job = null;
    return answer.ok ? { ok: true, path: answer.path, item, credit: creditOf(item) } : answer;
  }

  return {
    sources,
    /** Asks the server now. While it doesn't answer, a failure says nothing about the libraries. */
    isReached: async () => (await server.health({ keepMs: 0, failKeepMs: 0 })) !== null,

    async search(request: unknown): Promise<StockSearchAnswer> {
      const asked = pickSearch(request);
      if (!asked) return failed('invalid');
      const { kind, source, q, page } = asked;
      if (!(await sources()).includes(source)) return failed('off');
      const query = new URLSearchParams({ kind, source, q, page: String(page) });
      if (!q) query.delete('q');
      const answer = await server.call({
        path: `/api/stock?${query}`,
        bearer: 'optional',
        timeoutMs: TIMEOUT_MS,
        maxBytes: MAX_RESPONSE_BYTES,
      });
      if (answer.kind === 'refused') return failed(REFUSALS[answer.status] ?? 'unavailable');
      if (answer.kind === 'too-big' || answer.kind === 'malformed') return failed('failed');
      if (answer.kind !== 'ok') return failed('unavailable');
      const { items: hits, next, stale } = asRecord(answer.body) ?? {};
      if (!Array.isArray(hits)) return failed('failed');
      const items = hits
        .filter(isStockItem)
        .filter((item) => item.kind === kind && item.source === source)
        .slice(0, ITEMS_MAX);
      for (const item of items) seen.set(stockKeyOf(item), item);
      return { ok: true, items, next: next === true && page < STOCK_PAGE_MAX, stale: stale === true };
    },

    /** Further requests for the running download share its result. Requests for other items are refused meanwhile. */
    async fetch(request: unknown, options: FetchOptions = {}): Promise<Fetched> {
      const target = pickTarget(request);
      if (!target) return failed('invalid');
      const key = stockKeyOf(target);
      const item = seen.get(key);
      if (!item) return failed('unknown');
      if (job) return job.key === key ? job.answer : failed('busy');
      const hand = new AbortController();
      job = { key, hand, answer: run(item, hand, options) };
      return job.answer;
    },

    /** Returns whether a download was running. */
    cancel(): boolean {
      job?.hand.abort();
      return job !== null;
    },
    busy: () => job !== null,

    async discard(path: string): Promise<void> {
      if (dirname(resolve(path)) === resolve(tmpDir)) await rm(path, { force: true }).catch(() => {});
    },
    /** Removes leftovers of earlier runs. Recent files may belong to an instance with other user data. */
    sweep: () => pruneFolder(tmpDir, LEFTOVER_AGE_MS),
  };
}
