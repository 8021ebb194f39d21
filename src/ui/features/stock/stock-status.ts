import { useEffect } from 'react';
import { same } from '#shared/project/fields.ts';
import { type StockSource, stockSourcesOf } from '#shared/stock.ts';
import { createStore, selected } from '#ui/kit/store.ts';

/** The sources for which the server has a key. */
export const stockStatus = createStore({ sources: [] as readonly StockSource[] });
export const hasStock = selected(stockStatus, ({ sources }) => sources.length > 0);
export const canFill = selected(stockStatus, ({ sources }) =>
  stockSourcesOf('photo').some((source) => sources.includes(source)),
);

async function readStatus(): Promise<void> {
  const status = await qxDesktop!.shorts.stock.status().catch(() => null);
  if (status && !same(status.sources, stockStatus.get().sources))
    stockStatus.set({ sources: status.sources });
}

/** Asks when the editor opens, and whenever the window comes back. */
export function StockWatch(): null {
  useEffect(() => {
    void readStatus();
    window.addEventListener('focus', readStatus);
    return () => window.removeEventListener('focus', readStatus);
  }, []);
  return null;
}
