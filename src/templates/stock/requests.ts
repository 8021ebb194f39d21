import type { LibraryAddResult } from '#media/library/types.ts';
import type { OkAnswer } from '#shared/answer.ts';
import type { CreditLine, StockItem, StockQuery, StockSource, StockTarget } from '#shared/stock.ts';

/** Bytes. `total` is 0 until the server has reported the size. */
export interface StockProgress {
  key: string;
  done: number;
  total: number;
}

/** `stale` means that the server has answered with an older copy. */
export type StockSearchAnswer = OkAnswer<{ items: StockItem[]; next: boolean; stale: boolean }>;
export type StockAsset = LibraryAddResult['added'][number];
export type StockFetchAnswer = OkAnswer<{ asset: StockAsset; credit: CreditLine }>;

export interface StockRequests {
  /** `credits` is keyed by the paths of files in the library. */
  'qx:shorts:stock:status': () => { sources: StockSource[]; credits: Record<string, CreditLine> };
  'qx:shorts:stock:search': (payload: StockQuery) => StockSearchAnswer;
  'qx:shorts:stock:fetch': (payload: StockTarget) => StockFetchAnswer;
  'qx:shorts:stock:cancel': () => { ok: boolean };
  'qx:shorts:stock:open': (payload: { url: string }) => { ok: boolean };
}

export interface StockPushes {
  'qx:shorts:stock:progress': StockProgress;
}
