import { useEffect } from 'react';
import { same } from '#shared/project/checks/fields.ts';
import { STOCK_SOURCES, type StockSource, stockSourcesOf } from '#shared/stock.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore, selected } from '#ui/kit/state/store.ts';

const SOURCES_KEY = 'qx-stock-sources';
const isSource = (value: unknown): value is StockSource => STOCK_SOURCES.some((source) => source === value);
const kept = readKept(SOURCES_KEY);

/**
 * The sources available on the server. Until it responds, the last known ones are used, because a late tab would move
 * the others.
 */
export const stockStatus = createStore({
  sources: (Array.isArray(kept) ? kept.filter(isSource) : []) as readonly StockSource[],
});
export const hasStock = selected(stockStatus, ({ sources }) => sources.length > 0);
export const canFill = selected(stockStatus, ({ sources }) =>
  stockSourcesOf('photo').some((source) => sources.includes(source)),
);

async function readStatus(): Promise<void> {
  const status = await qxDesktop!.shorts.stock.status().catch(() => null);
  if (!status || same(status.sources, stockStatus.get().sources)) return;
  stockStatus.set({ sources: status.sources });
  writeKept(SOURCES_KEY, status.sources);
}

/** Asks when the editor opens, and whenever the window gets the focus. */
export function StockWatch(): null {
  useEffect(() => {
    void readStatus();
    window.addEventListener('focus', readStatus);
    return () => window.removeEventListener('focus', readStatus);
  }, []);
  return null;
}
