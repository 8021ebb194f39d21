import type { RequestFrame } from '#bridge/request-frame.ts';
import type { AddLibraryFiles } from '#media/library/types.ts';
import { failed } from '#shared/answer.ts';
import {
  isCreditUrl,
  pickTarget,
  STOCK_KINDS,
  STOCK_SOURCES,
  type StockTarget,
  stockKeyOf,
} from '#shared/stock.ts';
import type { StockFetchAnswer, StockProgress } from './requests.ts';
import type { StockClient } from './stock-client.ts';
import type { StockCredits } from './stock-credits.ts';

interface StockServices {
  client: StockClient;
  credits: StockCredits;
  addLibraryFiles: AddLibraryFiles;
  openExternal(url: string, where: string): Promise<boolean>;
  /** Receives only codes and counts, never search words, addresses or ids. */
  log(line: string): void;
}

const named = (known: readonly string[], value: unknown) => known.find((each) => each === value) ?? '?';

export function registerStock(
  { registerTrustedShortsHandle: handle }: RequestFrame,
  services: StockServices,
): void {
  const { client, credits, addLibraryFiles, openExternal, log } = services;
  /** Items that are being added to the library. A second press doesn't add them again. */
  const inHand = new Set<string>();

  async function fetchIntoLibrary(
    target: StockTarget,
    onProgress: (progress: StockProgress) => void,
  ): Promise<StockFetchAnswer> {
    const got = await client.fetch(target, { onProgress });
    if (!got.ok) {
      log(`fetch ${target.source} -> ${got.reason}`);
      return got;
    }
    const result = await addLibraryFiles([got.path]).catch(() => null);
    await client.discard(got.path);
    const asset = result?.added[0];
    if (asset?.kind !== 'layers' && asset?.kind !== 'videos') {
      log(`fetch ${target.source} -> add-failed`);
      return failed(result?.failed[0]?.reason === 'too-large' ? 'too-large' : 'failed');
    }
    await credits.put(asset.path, got.credit).catch(() => {});
    log(`fetch ${target.source} ${target.kind} -> ok`);
    return { ok: true, asset, credit: got.credit };
  }

  handle('qx:shorts:stock:status', async () => {
    const [sources, lines] = await Promise.all([client.sources(), credits.read()]);
    return { sources, credits: lines };
  });

  handle('qx:shorts:stock:search', async (_, payload) => {
    const answer = await client.search(payload);
    const outcome = answer.ok ? `ok n=${answer.items.length}${answer.stale ? ' stale' : ''}` : answer.reason;
    log(`search ${named(STOCK_SOURCES, payload?.source)} ${named(STOCK_KINDS, payload?.kind)} -> ${outcome}`);
    return answer;
  });

  handle('qx:shorts:stock:fetch', ({ sender }, payload) => {
    const target = pickTarget(payload);
    if (!target) return failed('invalid');
    const key = stockKeyOf(target);
    if (inHand.has(key)) return failed('busy');
    inHand.add(key);
    return fetchIntoLibrary(target, (progress) => {
      if (!sender.isDestroyed()) sender.send('qx:shorts:stock:progress', progress);
    }).finally(() => inHand.delete(key));
  });

  handle('qx:shorts:stock:cancel', () => ({ ok: client.cancel() }));

  handle('qx:shorts:stock:open', async (_, payload) => ({
    ok: isCreditUrl(payload?.url) && (await openExternal(payload.url, 'stock-credit').catch(() => false)),
  }));
}
