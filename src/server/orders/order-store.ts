/** Stores each open order in a file of its own, so that a restart knows what was paid for and hasn't arrived. */
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { createLateFiles } from '#kit/late-files.ts';
import { rmSync } from '#kit/patient-files.ts';
import { asRecord } from '#shared/record.ts';
import { isUuid } from '#shared/uuid.ts';
import { jsonOf } from '../http-call.ts';
import type { OrderName } from '../requests.ts';
import type { Usage } from './server-paths.ts';

export interface Order {
  /** The id under which the server knows the request. */
  id: string;
  /** The user who ordered it. Nobody else can fetch the result. */
  account: string;
  path: string;
  /** Identifies what was asked for. The same wish is never paid for twice while its order is open. */
  wish: string;
  /** When it was ordered, in milliseconds. */
  at: number;
  /** What was asked for, when the application can ask again by itself. */
  json?: Record<string, unknown>;
  /** What is listed for the user once it is answered. */
  usage?: Usage;
  /** What its user is told if the result can't be fetched any more. */
  name?: OrderName;
  /** Where the result belongs, if it is laid there without another press. */
  place?: unknown;
  /** The user goes on without it, so it isn't laid into its place until he asks for something there again. */
  isStopped?: true;
  /** The server doesn't know it, so nothing will come. The same wish sends it again. */
  isUnheard?: true;
  /** The server works on the result, or holds it, under this id. */
  jobId?: string;
  /** The first answer already named the finished result, so nobody asks how the job is doing. */
  isMade?: true;
  /** The answer, which no page has received yet, or only lately. */
  answer?: { status: number; body: unknown; lines?: unknown[] };
  /** When a page received the answer, in milliseconds. */
  receivedAt?: number;
  /** The clips or projects for which it was received, with an empty text for none. */
  receivedFor?: string[];
  /** A power cut came so soon after it was received that the page may not have saved it. */
  mayBeLost?: true;
}

/** How long the server keeps a result, in milliseconds. Afterwards an order can't be fetched any more. */
export const KEPT_MS = 24 * 60 * 60_000;
/**
 * How long an answer that lies on this computer waits for its page. As long, the user can be told of an order whose result
 * is gone.
 */
export const ANSWER_KEPT_MS = 30 * KEPT_MS;
/**
 * How long a project gets the answer again that its page has received, since the page may end before all of it is saved.
 * Other projects of the same video get it for as long as any answer is kept: an automatic draft waits until the user has
 * finished his work, and whoever wants more films of a video brings it in again on another day.
 */
export const RECEIVED_KEPT_MS = 60 * 60_000;

/**
 * A file of this name lies beside the orders while the application runs, and a power cut leaves it there. It holds the time
 * until which the page has surely saved what it received.
 */
const RUNNING = 'running';
/** A project or the page's own storage may be written a little later than its answer was received. */
const SAVED_AFTER_MS = 2 * 60_000;

function orderOf(text: string | null): Order | null {
  const { version, ...order } = asRecord(jsonOf(text)) ?? {};
  const { id, account, path, wish, at } = order;
  const isWhole =
    version === 1 && isUuid(id) && [account, path, wish].every((value) => typeof value === 'string');
  return isWhole && typeof at === 'number' ? (order as unknown as Order) : null;
}

/**
 * Whether its user has to hear of it once nothing comes any more. What has no place is fetched by its feature, which tells
 * him at once.
 */
const isMissed = ({ answer, name, receivedAt, isStopped, isUnheard, place }: Order) =>
  !answer &&
  name !== undefined &&
  receivedAt === undefined &&
  !isStopped &&
  (!isUnheard || place !== undefined);

export type OrderStore = ReturnType<typeof createOrderStore>;

export function createOrderStore(dir: string, now = Date.now) {
  const orders = new Map<string, Order>();
  // Owner only, because an order contains what the user wrote.
  const files = createLateFiles({ mode: 0o600 });
  const pathOf = (id: string) => join(dir, `${id}.json`);
  const runningPath = join(dir, RUNNING);
  const ageOf = ({ at, receivedAt = at }: Order) => now() - receivedAt;
  const isOver = (order: Order) => ageOf(order) > (order.answer ? ANSWER_KEPT_MS : KEPT_MS);
  const isOld = (order: Order) => isOver(order) && !(isMissed(order) && ageOf(order) <= ANSWER_KEPT_MS);

  async function read(): Promise<void> {
    const names: string[] = await readdir(dir).catch(() => []);
    const savedUntil = names.includes(RUNNING) ? Number(await files.read(runningPath)) : Infinity;
    for (const name of names.filter((each) => each !== RUNNING)) {
      const path = join(dir, name);
      const text = await files.read(path);
      // What can't be read now may be whole, and readable at the next start.
      if (text === null) continue;
      const order = name.endsWith('.json') ? orderOf(text) : null;
      // The next start may be days away.
      if (order?.receivedAt !== undefined && order.receivedAt >= savedUntil)
        Object.assign(order, { receivedAt: now(), mayBeLost: true });
      if (order && !isOld(order)) orders.set(order.id, order);
      else await files.remove(path);
    }
    await files.write(runningPath, `${Math.min(savedUntil, now())}`).catch(() => {});
  }
  let saving: NodeJS.Timeout | undefined;
  function noteSavedLater(): void {
    saving ??= setTimeout(() => {
      saving = undefined;
      const savedUntil = now() - SAVED_AFTER_MS;
      void files.write(runningPath, `${savedUntil}`).catch(() => {});
      if ([...orders.values()].some(({ receivedAt = 0 }) => receivedAt >= savedUntil)) noteSavedLater();
    }, SAVED_AFTER_MS).unref();
  }
  let reading: Promise<void> | null = null;
  const ready = () => {
    reading ??= read();
    return reading;
  };

  async function remove(id: string): Promise<void> {
    await ready();
    if (orders.delete(id)) await files.remove(pathOf(id));
  }

  return {
    remove,

    /** Tells that the application ends by itself, so that its page has saved everything. */
    noteQuit(): void {
      clearTimeout(saving);
      if (reading) rmSync(runningPath, { force: true });
    },

    /** Whether quitting now would lose an answer for which the disk has had no room. */
    hasUnwrittenAnswer: (): boolean =>
      [...orders.values()].some(
        ({ id, answer, receivedAt }) =>
          answer && receivedAt === undefined && files.unwrittenPaths().includes(pathOf(id)),
      ),

    /** All open orders, the oldest first. */
    async list(): Promise<Order[]> {
      await ready();
      const known = [...orders.values()];
      for (const { id } of known.filter(isOld)) void remove(id);
      return known.filter((order) => !isOver(order)).sort((one, other) => one.at - other.at);
    },

    /** The orders of which nothing comes any more, and whose users haven't been told. The oldest come first. */
    async missed(): Promise<Order[]> {
      await ready();
      const missed = [...orders.values()].filter(
        (order) => isMissed(order) && (order.isUnheard || isOver(order)) && !isOld(order),
      );
      return missed.sort((one, other) => one.at - other.at);
    },

    /** Rejects when the disk has no room. The order is known all the same, and written once there is some. */
    async put(order: Order): Promise<void> {
      await ready();
      orders.set(order.id, order);
      if (order.receivedAt) noteSavedLater();
      await files.write(pathOf(order.id), JSON.stringify({ version: 1, ...order }));
    },
  };
}
