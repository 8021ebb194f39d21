import { setTimeout as sleep } from 'node:timers/promises';
import type { Waits } from '#ai/create/until-settled.ts';
import { untilFinal } from '#kit/patience.ts';
import { createSerialQueue, type SerialQueue } from '#kit/serial-queue.ts';
import { failed } from '#shared/answer.ts';
import { normalizeText, type StockItem, type StockSource } from '#shared/stock.ts';
import type { StockClient } from '#templates/stock/stock-client.ts';
import { orStopped } from './or-stopped.ts';
import { extensionOf, nameSafe, placeInto } from './place.ts';

/** Licences of the stock libraries, in the order in which they are searched. */
const STOCK_LICENSES = new Map<StockSource, { name: string; url: string }>([
  ['unsplash', { name: 'Unsplash License', url: 'https://unsplash.com/license' }],
  ['pixabay', { name: 'Pixabay Content License', url: 'https://pixabay.com/service/license-summary/' }],
  ['pexels', { name: 'Pexels License', url: 'https://www.pexels.com/license/' }],
]);
const STOCK_GOOD_SHORT = 720;
const STOCK_TRY_ITEMS = 2;
const STOCK_BUSY_TRIES = 20;
const STOCK_BUSY_WAIT_MS = 300;
/** How often a library is asked again that doesn't answer, although our server does. */
const STOCK_RETRIES = 2;

export type SceneStock = Pick<
  StockClient,
  'isReached' | 'sources' | 'search' | 'fetch' | 'busy' | 'cancel' | 'discard'
>;

/** One queue for each client, because a client downloads only one item at a time. */
const lines = new WeakMap<SceneStock, SerialQueue>();

const isPortrait = ({ width, height }: StockItem) => height > width;
const goodPortrait = (item: StockItem) => isPortrait(item) && item.width >= STOCK_GOOD_SHORT;
const byRank = (a: StockItem, b: StockItem) =>
  Number(isPortrait(b)) - Number(isPortrait(a)) || b.width * b.height - a.width * a.height;

async function search(stock: SceneStock, q: string, signal?: AbortSignal) {
  const on = await stock.sources();
  const found: StockItem[] = [];
  let isComplete = true;
  for (const source of STOCK_LICENSES.keys()) {
    if (signal?.aborted || found.some(goodPortrait)) break;
    if (!on.includes(source)) continue;
    const answer = await stock.search({ kind: 'photo', source, q, page: 1 });
    if (answer.ok) found.push(...answer.items);
    else isComplete &&= answer.reason !== 'unavailable';
  }
  return { found: found.sort(byRank), isComplete };
}

async function fetchStock(stock: SceneStock, { source, id }: StockItem, signal?: AbortSignal) {
  for (let tries = 0; tries < STOCK_BUSY_TRIES; tries += 1) {
    // A download that is already running was started by the user, so a stop doesn't cancel it.
    const cancel = stock.busy() ? undefined : stock.cancel;
    const answer = await orStopped(
      signal,
      () => stock.fetch({ kind: 'photo', source, id }),
      failed('canceled'),
      cancel,
    );
    if (answer.ok || answer.reason !== 'busy') return answer;
    await sleep(STOCK_BUSY_WAIT_MS);
  }
  return failed('busy');
}

/** The reason is "none" only when no photo is there; "unavailable" when a library didn't answer. */
async function findAndPlace(stock: SceneStock, q: string, dir: string, signal?: AbortSignal) {
  const nothing = { found: [], isComplete: true };
  const { found, isComplete } = await orStopped(signal, () => search(stock, q, signal), nothing);
  let isSettled = isComplete;
  for (const item of found.slice(0, STOCK_TRY_ITEMS)) {
    const fetched = await fetchStock(stock, item, signal);
    if (!fetched.ok && fetched.reason === 'space') return failed('space');
    if (!fetched.ok && fetched.reason === 'canceled') break;
    if (!fetched.ok) {
      isSettled &&= fetched.reason !== 'failed';
      continue;
    }
    const { source, id, width, height } = item;
    const facts = { source, id, license: STOCK_LICENSES.get(source), credit: fetched.credit };
    const name = `stock-${source}-${nameSafe(id)}${extensionOf(fetched.path, '.jpg')}`;
    const placed = await placeInto(dir, fetched.path, name, facts);
    await stock.discard(fetched.path);
    if (placed.ok) return { ...placed, ...facts, width, height };
    if (placed.reason === 'space') return placed;
  }
  return failed(isSettled ? 'none' : 'unavailable');
}

interface StockCall {
  dir: string;
  signal?: AbortSignal;
  /** Missing for a single press of the user's, which fails at once. */
  waits?: Waits;
}

/**
 * Saves the best upright photo for these words, with a file beside it that names its author. Waits while the server
 * can't be reached.
 */
export async function stockFor(
  query: unknown,
  stock: SceneStock | null,
  { dir, signal = new AbortController().signal, waits }: StockCall,
) {
  if (!stock) return failed('off');
  const q = normalizeText(query);
  if (!q) return failed('none');
  const inStockLine = lines.get(stock) ?? createSerialQueue();
  lines.set(stock, inStockLine);

  let retries = 0;
  async function attempt() {
    if (!(await stock!.isReached())) return failed('unavailable');
    const answer = await inStockLine(() => findAndPlace(stock!, q!, dir, signal));
    const isGivenUp = !answer.ok && answer.reason === 'unavailable' && retries++ >= STOCK_RETRIES;
    return isGivenUp ? failed('none') : answer;
  }
  const find = () => orStopped(signal, attempt, failed('none'));
  if (!waits) return find();
  const answer = await untilFinal(
    find,
    (told) => {
      const isFinal = told.ok || told.reason !== 'unavailable';
      if (!isFinal) waits.onWait('unavailable');
      return isFinal;
    },
    signal,
    waits.patience,
  );
  waits.onWait(null);
  return answer;
}
