import type { QxDesktop } from '#bridge/contract.ts';
import { type StockKind, type StockSource, stockSourcesOf } from '#shared/stock.ts';
import type { StockAsset } from '#templates/stock/requests.ts';

type Stock = Pick<QxDesktop['shorts']['stock'], 'search' | 'fetch'>;

interface GatherOptions {
  /** Kinds of items, in the order in which they are tried. */
  kinds: readonly StockKind[];
  onStep?(done: number): void;
}

/** Downloads a different item for each spot. Spots without a result are left out. Returns null after a failure. */
export async function gatherBroll<Spot extends { query: string }>(
  stock: Stock,
  spots: readonly Spot[],
  sources: readonly StockSource[],
  { kinds, onStep }: GatherOptions,
): Promise<{ spot: Spot; asset: StockAsset }[] | null> {
  const order = kinds.flatMap((kind) => stockSourcesOf(kind, sources).map((source) => ({ kind, source })));
  const taken = new Set<string>();
  const got: { spot: Spot; asset: StockAsset }[] = [];
  for (const [at, spot] of spots.entries()) {
    for (const { kind, source } of order) {
      const found = await stock.search({ kind, source, q: spot.query, page: 1 }).catch(() => null);
      if (!found?.ok) return null;
      const id = found.items.find((item) => item.kind === kind && !taken.has(`${source}:${item.id}`))?.id;
      if (!id) continue;
      taken.add(`${source}:${id}`);
      const fetched = await stock.fetch({ kind, source, id }).catch(() => null);
      if (!fetched?.ok) return null;
      got.push({ spot, asset: fetched.asset });
      break;
    }
    onStep?.(at + 1);
  }
  return got;
}
