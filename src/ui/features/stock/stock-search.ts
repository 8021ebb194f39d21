// The current search and its results. The store outlives the panel, which closes whenever a layer is added.
import type { QxDesktop } from '#bridge/contract.ts';
import { failed } from '#shared/answer.ts';
import { isStockItem, normalizeText, type StockItem, type StockQuery } from '#shared/stock.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore } from '#ui/kit/state/store.ts';

const RECENT_KEY = 'qx.stock.recent';
const MAX_RECENT = 4;

interface StockResults {
  items: readonly StockItem[];
  query: StockQuery;
  next: boolean;
  stale: boolean;
}

interface SearchState {
  results: StockResults | null;
  isSearching: boolean;
  failure: string | null;
  recent: readonly string[];
}

export function createStockSearch(stock: () => Pick<QxDesktop['shorts']['stock'], 'search'>) {
  const kept = readKept(RECENT_KEY);
  const recent = Array.isArray(kept) ? kept.filter((words) => typeof words === 'string') : [];
  const store = createStore<SearchState>({ results: null, isSearching: false, failure: null, recent });
  let latest = 0;

  /** An empty search returns the popular list. Only the latest call's result counts. */
  async function searchStock({ kind, source, q: typed, page }: StockQuery): Promise<void> {
    const ticket = ++latest;
    const q = typed.trim() === '' ? '' : normalizeText(typed);
    const results = page === 1 ? null : store.get().results;
    store.set({ results, isSearching: q !== null, failure: null });
    if (q === null) return;
    const query = { kind, source, q, page };
    const answer = await stock()
      .search(query)
      .catch(() => failed('unavailable'));
    if (ticket !== latest) return;
    if (!answer.ok) {
      // Some sources have no popular list, which isn't an error.
      const isQuiet = q === '' && answer.reason === 'invalid';
      return store.set({ isSearching: false, failure: isQuiet ? null : (answer.reason ?? 'failed') });
    }
    const found = answer.items.filter(
      (item) => isStockItem(item) && item.kind === kind && item.source === source,
    );
    const items = [...new Map([...(results?.items ?? []), ...found].map((item) => [item.id, item])).values()];
    store.set({ isSearching: false, results: { items, query, next: answer.next, stale: answer.stale } });
    if (page > 1 || !q || items.length === 0) return;
    store.set({ recent: [...new Set([q, ...store.get().recent])].slice(0, MAX_RECENT) });
    writeKept(RECENT_KEY, store.get().recent);
  }

  return { get: store.get, subscribe: store.subscribe, searchStock };
}
