/**
 * Stands in front of every request to our server that costs something, and remembers it until its result has arrived.
 *
 * 1. Every order has an id, which is on the disk before it is sent. A lost answer says nothing about the result, so the
 *    order stays open whatever later refusals say, and the same wish is sent with the same id. The server then repeats
 *    its answer.
 * 2. An answer that is the whole result is stored as soon as it arrives, until a page has received it, and for another
 *    hour in case that the page ends before it is saved. It also arrives when nobody waits for it any more, or when it
 *    was lost on its way. A page that couldn't use it gives it back, and the same wish gets it again.
 *
 * Clients needn't know any of this: they call `core.server`, which `withLedger` has wrapped.
 */
import { AsyncLocalStorage } from 'node:async_hooks';
import { createHash, randomUUID } from 'node:crypto';
import { setTimeout as sleep } from 'node:timers/promises';
import { type Patience, untilFinal } from '#kit/patience.ts';
import { TimeLimitError, unlessAborted, withTimeLimit } from '#kit/time-limit.ts';
import { asRecord } from '#shared/record.ts';
import { isUuid } from '#shared/uuid.ts';
import type { OwnServer, ServerAnswer, ServerCall } from '../own-server.ts';
import type { OrderKind, OrderName } from '../requests.ts';
import { type Order, type OrderStore, RECEIVED_KEPT_MS } from './order-store.ts';
import { type Cost, costOf, type PaidPath, type ServerAddress } from './server-paths.ts';

/** What an answer says about the order. */
type Fate =
  /** This request has certainly not reached the server. */
  | 'unsent'
  /** The server refused this request. An earlier one may still have been carried out. */
  | 'refused'
  /** The server may be working on the result, or hold it. */
  | 'open'
  /** The server ended it without a result, and charges nothing. */
  | 'over'
  /** The answer itself is the result. */
  | 'told';

const NEVER_SENT: readonly string[] = ['no-server', 'no-token', 'no-space', 'not-open', 'never-sent'];
const UNREADABLE: readonly string[] = ['malformed', 'too-big'];

/** Whether the server is still carrying out an earlier request with this id. */
function isStillMade(answer: ServerAnswer): boolean {
  const { error, running } = ('body' in answer && asRecord(answer.body)) || {};
  return error === 'repeat' && running === true;
}

function fateOf(answer: ServerAnswer, cost?: Cost): Fate {
  if (NEVER_SENT.includes(answer.kind)) return 'unsent';
  // The answer has arrived and is of no use. The server would only repeat it.
  if (cost && cost.survives !== 'by id' && UNREADABLE.includes(answer.kind)) return 'over';
  if (!('status' in answer) || isStillMade(answer)) return 'open';
  const { status, error, ...told } = asRecord(answer.body) ?? {};
  if (answer.kind === 'ok') {
    if (status === 'failed' || status === 'refunded') return 'over';
    return cost?.isWhole({ status, ...told }) ? 'told' : 'open';
  }
  // The id was used before, and its result was never made.
  if (error === 'repeat') return 'over';
  if (answer.status === 422 && error === 'blocked') return 'over';
  if (answer.status < 500 || error === 'busy' || error === 'off') return 'refused';
  // Without a word, it comes from a gateway that has lost our server. The server may work on.
  return answer.status === 502 && typeof error === 'string' ? 'over' : 'open';
}

/** Whether the page may not have the result. */
const isMissing = ({ receivedAt, mayBeLost }: Order) => receivedAt === undefined || mayBeLost === true;

/** Whether the server may have the order, and its result hasn't been stored. */
const isOpen = ({ answer, isUnheard }: Order) => !answer && !isUnheard;

/** Whether the result comes without another press, to its place or to the feature that fetches it. */
const isComing = (order: Order) => isMissing(order) && !order.isStopped && !order.isUnheard;

const jobOf = (answer: ServerAnswer): string | undefined => {
  const jobId = 'body' in answer ? asRecord(answer.body)?.jobId : undefined;
  return typeof jobId === 'string' ? jobId : undefined;
};

/** The job that a request asks about. */
const askedJob = ({ path }: ServerCall) => new URLSearchParams(path.replace(/^[^?]*/, '')).get('job');
const isUnknown = (answer: ServerAnswer) => answer.kind === 'refused' && answer.status === 404;
const isInvalid = (answer: ServerAnswer) => answer.kind === 'refused' && answer.status === 400;

/** The job that the user confirms to have received, or that the server no longer has a result for. */
function jobEndedBy(asked: ServerCall, answer: ServerAnswer): string | undefined {
  const { ack } = asRecord(asked.json) ?? {};
  if (typeof ack === 'string') return ack;
  if (fateOf(answer) === 'over') return jobOf(answer);
  return (isUnknown(answer) && askedJob(asked)) || undefined;
}

/** That a job is unknown counts only when it is said again and again. Part of the server may have missed the job. */
const UNTIL_SURE: Patience = { firstMs: 2000, longestMs: 8000, attempts: 4 };

/** Unfinished jobs of these kinds are asked for until the server has deleted them (`ai/made/pending-store`). */
const ASKED_FOR: readonly OrderKind[] = ['image', 'video', 'music', 'sfx'];

/** The orders that name themselves by the header. Their whole result is in the answer. */
const BY_KEY: Cost = { survives: 'by answer', isWhole: () => true };

/** The server writes no text for longer. */
const TEXT_MS = 185_000;
/** With the pauses of `UNTIL_SURE`, these are as long. */
const TEXT_ATTEMPTS = 25;
/** A picture or speech can be in the answer. No caller takes a longer one. */
const LARGEST_ANSWER = 16 * 1024 * 1024;

/** Sends a request, and adds the lines of an answer that comes line by line. */
async function sendHearing(
  call: ServerCall,
  send: OwnServer['call'],
  isWaiting: () => boolean,
): Promise<ServerAnswer> {
  const { onLine } = call;
  if (!onLine) return send(call);
  const lines: unknown[] = [];
  const answer = await send({
    ...call,
    onLine(line) {
      lines.push(line);
      if (isWaiting()) onLine(line);
    },
  });
  return { ...answer, lines };
}

/** A request on its way. Whoever has the same wish joins it. */
interface Running {
  answering: Promise<ServerAnswer>;
  /** Counts those who wait for the answer. Others have stopped, or had no more time. */
  waiting: number;
  /** When it began, on the clock of `performance.now()`. */
  since: number;
}

/** Waits for the answer until the caller stops or has no more time. The request itself goes on. */
async function answerFor({ signal }: ServerCall, running: Running, timeoutMs: number): Promise<ServerAnswer> {
  running.waiting += 1;
  try {
    return await withTimeLimit(timeoutMs, signal, (limited) => unlessAborted(running.answering, limited));
  } catch (error) {
    if (signal?.aborted) return { kind: 'stopped' };
    if (error instanceof TimeLimitError) return { kind: 'unanswered', timedOut: true };
    throw error;
  } finally {
    running.waiting -= 1;
  }
}

/**
 * - used: the page has a result.
 * - unstored: the result couldn't be stored, and would be at another time.
 * - useless: the server's answer gives no result.
 */
type Usage = 'used' | 'unstored' | 'useless';

/** A running request of a page. */
interface PageRequest {
  /** What ends its orders once the page has received its answer. */
  endings: ((use: Usage) => unknown)[];
  /** The ids of the orders whose answers are kept until the page has received them. */
  orders: string[];
  /** The ids of all orders that were answered for it. */
  answered: string[];
  isUnstored?: true;
  isStored?: true;
  /** Part of its answer is one that a page has received before for the same clip or project. */
  isRepeated?: true;
  /** The id of the clip that it is for, or else of the project. */
  madeFor?: string;
  /** Whether the page is still open. */
  isWaiting(): boolean;
  /** The user for whom a client has begun to work. */
  payer?: string;
}

/** Another project of the same video may have received it before, and this one has seen nothing of it yet. */
const wasReceivedBy = ({ madeFor = '' }: PageRequest, { receivedAt, receivedFor = [''] }: Order) =>
  receivedAt !== undefined && receivedFor.includes(madeFor);

const newPageRequest = (isWaiting: () => boolean, madeFor?: string): PageRequest => ({
  endings: [],
  orders: [],
  answered: [],
  madeFor,
  isWaiting,
});

interface LedgerOptions {
  store: OrderStore;
  /** The id of the user who is signed in. */
  account(): string | null;
  now?: () => number;
  untilSure?: Patience;
  /** After this time, texts that have come don't wait any longer for those that are still being written. */
  slowMs?: number;
  /** Called when the answer to an order was lost that `fetchTexts` can fetch. */
  onLostText?(): void;
  /** Called once for each order whose answer has come, whoever has fetched it. */
  onAnswered?(order: Order): void;
}

/**
 * Stores a result at its place. Returns false if it doesn't belong there any more, so that it waits for the same wish, and
 * null while another result is still there. `order` is the id that the same wish would get it with.
 */
type Lay = (place: unknown, answer: unknown, order: string) => Promise<boolean | null>;

export type Ledger = ReturnType<typeof createLedger>;

export function createLedger({
  store,
  account,
  now = Date.now,
  untilSure = UNTIL_SURE,
  slowMs = 5000,
  onLostText,
  onAnswered,
}: LedgerOptions) {
  /** By wish. */
  const onTheirWay = new Map<string, Running>();
  const ofPage = new AsyncLocalStorage<PageRequest>();
  /** By order and clip or project, tells whether the page that has received the answer for it is still open. */
  const receivers = new Map<string, Map<string | undefined, () => boolean>>();
  const setReceiver = (id: string, { madeFor, isWaiting }: PageRequest) =>
    receivers.set(id, new Map(receivers.get(id)).set(madeFor, isWaiting));

  /** By path. */
  const layers = new Map<string, Lay>();
  /** The ids of results with a place that nobody had received when `fetchTexts` last looked. */
  let unreceived: string[] = [];

  /** The ids of the orders that somebody has pressed for since the application was started. */
  const pressed = new Set<string>();

  const isMine = (order: Order) => order.account === (account() ?? '');
  const mine = async () => (await store.list()).filter(isMine);
  /** The user's orders of which nothing comes any more, and he hasn't been told. */
  const missed = async () => (await store.missed()).filter(isMine);

  /** `work` learns whether somebody still waits for the answer. */
  function begin(wish: string, work: (isAwaited: () => boolean) => Promise<ServerAnswer>): Running {
    const begun: Running = {
      waiting: 0,
      since: performance.now(),
      answering: work(() => begun.waiting > 0).finally(() => {
        if (onTheirWay.get(wish) === begun) onTheirWay.delete(wish);
      }),
    };
    onTheirWay.set(wish, begun);
    return begun;
  }

  /**
   * Stores the result until the page has it. Outside a page's request, the core itself works on with it at once. A caller
   * that stores it himself settles the order. For one who has left, it waits here.
   */
  async function keep(
    order: Order,
    { status, body, lines }: NonNullable<Order['answer']>,
    { survives }: Cost,
    isAwaited: boolean,
  ): Promise<void> {
    const page = ofPage.getStore();
    const answer = { status, body, lines };
    const answered = { ...order, answer, receivedAt: undefined, mayBeLost: undefined };
    if (isAwaited && survives === 'by caller' && page?.isWaiting() !== false) return;
    if (isAwaited && !page) return store.remove(order.id);
    const isWritten = await keepForNext(answered);
    if (!page || !isAwaited) return;
    if (wasReceivedBy(page, order)) page.isRepeated = true;
    page.orders.push(order.id);
    page.endings.push((use) => {
      if (use === 'used') return noteReceived(answered, page);
      // On a full disk, whoever asked can't store the result either.
      return use === 'useless' && isWritten && store.remove(order.id);
    });
  }

  /** The same wish gets this answer. Returns whether it is already written. */
  const keepForNext = (order: Order): Promise<boolean> =>
    store.put(order).then(
      () => true,
      () => false,
    );

  /**
   * As long as the page is open, the same wish for the same clip or project orders something new. Another one that says the
   * same, such as a copied clip or an automatic draft, hasn't seen the answer and gets it.
   */
  async function noteReceived(order: Order, page: PageRequest): Promise<void> {
    setReceiver(order.id, page);
    if (page.isStored) return store.remove(order.id);
    const receivedFor = [...new Set([...(order.receivedFor ?? []), page.madeFor ?? ''])];
    await store.put({ ...order, receivedAt: now(), receivedFor }).catch(() => {});
  }

  /** The page request that began an order may have been stopped. Then only the one that joined it gets the answer. */
  function joinReceiving(id: string): void {
    const page = ofPage.getStore();
    page?.orders.push(id);
    page?.endings.push(async (use) => {
      if (use !== 'used') return;
      setReceiver(id, page);
      const kept = (await mine()).find((order) => order.id === id);
      if (kept) await noteReceived(kept, page);
    });
  }

  /** Returns the user's open order for this wish. */
  async function openFor(wish: string, { trueMs = Infinity }: Cost): Promise<Order | undefined> {
    const known = (await mine()).find((open) => open.wish === wish);
    const isOutdated = known?.answer && now() - known.at > trueMs;
    const { madeFor } = ofPage.getStore() ?? {};
    const isReceived = known && receivers.get(known.id)?.get(madeFor)?.();
    const { receivedAt = now(), receivedFor = [''] } = known ?? {};
    const isSaved = now() - receivedAt > RECEIVED_KEPT_MS && receivedFor.includes(madeFor ?? '');
    if (!known || !(isOutdated || isReceived || isSaved)) return known;
    receivers.delete(known.id);
    await store.remove(known.id);
    return undefined;
  }

  async function carryOut(
    order: Order,
    isNew: boolean,
    cost: Cost,
    isAwaited: () => boolean,
    send: () => Promise<ServerAnswer>,
  ) {
    if (order.answer) {
      await keep(order, order.answer, cost, isAwaited());
      return { kind: 'ok', headers: new Headers(), bytes: new Uint8Array(), ...order.answer } as const;
    }
    if (isNew) {
      try {
        await store.put(order);
      } catch {
        // Only what costs nothing may be lost, such as help with a full disk.
        if (!cost.usageOf || order.usage) {
          await store.remove(order.id);
          return { kind: 'no-space' } as const;
        }
      }
    }
    const answer = await send();
    const fate = fateOf(answer, cost);
    if (fate === 'told' && 'status' in answer) {
      onAnswered?.(order);
      await keep({ ...order, jobId: jobOf(answer) }, answer, cost, isAwaited());
    } else if (fate === 'over' || (isNew && fate !== 'open')) await store.remove(order.id);
    else {
      const jobId = jobOf(answer);
      const isMade = ('body' in answer && asRecord(answer.body)?.status === 'done') || undefined;
      if (jobId && jobId !== order.jobId) await store.put({ ...order, jobId, isMade }).catch(() => {});
    }
    return answer;
  }

  /**
   * An answer that was lost comes again once the server has it. Whoever has signed in meanwhile doesn't ask for it, since he
   * would pay for it.
   */
  function untilMade(ask: () => Promise<ServerAnswer>, user: string): Promise<ServerAnswer> {
    let told: ServerAnswer | undefined;
    const hasLeft = () => (account() ?? '') !== user;
    async function attempt() {
      if (!told || !hasLeft()) told = await ask();
      return told;
    }
    const isFinal = (answer: ServerAnswer) => !isStillMade(answer) || hasLeft();
    const { signal } = new AbortController();
    return untilFinal(attempt, isFinal, signal, { ...untilSure, attempts: TEXT_ATTEMPTS });
  }

  function wishOf({ path, json, wish }: ServerCall, cost: Cost): string {
    const { requestId: _, ...request } = json as Record<string, unknown>;
    const text = JSON.stringify([account() ?? '', path, wish ?? cost.wishOf?.(request) ?? request]);
    return createHash('sha256').update(text).digest('hex');
  }

  async function order(
    asked: ServerCall,
    cost: Cost,
    send: OwnServer['call'],
    wish = wishOf(asked, cost),
  ): Promise<ServerAnswer> {
    const { requestId: given, ...json } = asked.json as Record<string, unknown>;
    const isById = cost.survives === 'by id';
    const user = account() ?? '';
    const { payer = user } = ofPage.getStore() ?? {};
    // Whoever has signed in since the press doesn't pay for it, nor for the rest of long work.
    if (payer !== user) return { kind: 'no-token' };
    if (asked.signal?.aborted) return { kind: 'stopped' };
    let [isHeard, isWaiting] = [false, true];
    const known = onTheirWay.get(wish);
    /** Nobody waits for it, so it may hang. */
    const isLeft = !isById && known?.waiting === 0;
    const patienceMs = isLeft
      ? Math.min(asked.timeoutMs, known.since + (cost.usualMs ?? Infinity) - performance.now())
      : asked.timeoutMs;
    const joined = patienceMs > 0 ? known : undefined;
    const carriedOut = async (isAwaited: () => boolean): Promise<ServerAnswer> => {
      const open = await openFor(wish, cost);
      if (asked.onlyOpen && (!open || open.isUnheard)) return { kind: user ? 'not-open' : 'no-token' };
      const id = open?.id ?? randomUUID();
      if (!asked.onlyOpen) pressed.add(id);
      const usage = cost.usageOf?.(json) ?? undefined;
      const name = cost.nameOf?.(json, asked.place) ?? undefined;
      const ordered = { id, account: user, path: asked.path, wish, at: now(), usage, name };
      const placed: Order = {
        ...(open && !open.isUnheard ? open : { ...ordered, ...(isById && { json }) }),
        ...(asked.place !== undefined && { place: asked.place, isStopped: undefined }),
      };
      if (open?.isUnheard) await store.put(placed).catch(() => {});
      asked.signal?.addEventListener('abort', () => {
        placed.isStopped = true;
      });
      const call: ServerCall = { ...asked, payer: user, json: { requestId: isById ? id : given, ...json } };
      // The name is enough. A server that doesn't know it refuses this, and would do the work of a whole request again.
      // One that has named its job does nothing again, and may refuse a name alone.
      const isByName = asked.onlyOpen && !(isById && (pressed.has(id) || placed.jobId));
      if (isByName) call.json = isById ? { requestId: id } : {};
      if (!isById) {
        call.headers = { ...asked.headers, 'idempotency-key': id };
        // What was stopped can be fetched by its id. Any other answer still has to arrive, since it is paid for, even if
        // it takes twice as long as its caller waits.
        delete call.signal;
        call.timeoutMs *= 2;
      }
      const told = await carryOut(
        placed,
        !open,
        cost,
        () => isById || isAwaited(),
        () => {
          isHeard = true;
          const ask = () => sendHearing(call, send, () => isWaiting);
          return isById ? ask() : untilMade(ask, user);
        },
      );
      const isNowhere = isByName && isInvalid(told);
      if (isNowhere) await store.put({ ...placed, isUnheard: true }).catch(() => {});
      // The same wish is a new order then. Until it comes, its user can be told.
      else if (asked.onlyOpen && placed.place !== undefined && fateOf(told, cost) === 'over')
        await store.put({ ...placed, id: randomUUID(), isUnheard: true }).catch(() => {});
      const isLost = fateOf(told, cost) === 'open' && (!isById || cost.isText);
      const isLeftToLay = placed.place !== undefined && !placed.isStopped && !isAwaited();
      if (!asked.onlyOpen && (isLost || isLeftToLay)) onLostText?.();
      return isNowhere ? { kind: 'not-open' } : { ...told, requestId: id, orderedAt: placed.at };
    };
    const run = joined ?? begin(wish, carriedOut);
    const answer = await (isById
      ? run.answering
      : answerFor(asked, run, joined ? patienceMs : asked.timeoutMs));
    isWaiting = false;
    if (answer.kind === 'ok') ofPage.getStore()?.answered.push(answer.requestId!);
    // The answer was kept, or somebody else has asked for it.
    if (answer.kind === 'stopped' && asked.signal?.aborted) return answer;
    if (!isHeard) for (const line of answer.lines ?? []) asked.onLine?.(line);
    // The request that this one had joined was stopped by somebody else, hung, or would have sent nothing new.
    const isOthers =
      (answer.kind === 'stopped' && !asked.signal?.aborted) ||
      (answer.kind === 'not-open' && !asked.onlyOpen) ||
      (answer.kind === 'unanswered' && joined && isLeft);
    if (isOthers) return order(asked, cost, send, wish);
    if (joined && cost.survives !== 'by caller' && fateOf(answer, cost) === 'told')
      joinReceiving(answer.requestId!);
    if (answer.kind !== 'ok' && fateOf(answer, cost) === 'open') return { ...answer, isComing: true };
    const isCallers = cost.survives === 'by caller' && answer.kind === 'ok';
    return isCallers ? { ...answer, settle: () => store.remove(answer.requestId!) } : answer;
  }

  async function askUntilSure(asked: ServerCall, send: OwnServer['call']): Promise<ServerAnswer> {
    if (!askedJob(asked)) return send(asked);
    const { signal = new AbortController().signal } = asked;
    const ask = () => send(asked);
    const answer = await untilFinal(ask, (told) => !isUnknown(told), signal, untilSure);
    return signal.aborted ? { kind: 'stopped' } : answer;
  }

  /** Ends an order, because its result is stored or can never be received. */
  async function end(jobId: string): Promise<void> {
    // The server tells everybody else that the job doesn't exist.
    const over = [...(await mine()), ...(await missed())].filter((each) => each.jobId === jobId);
    await Promise.all(over.map(({ id }) => store.remove(id)));
  }

  /** Frees missed orders from a job that the server has deleted. Nobody asks for it any more, so their user is told. */
  async function forgetJob(jobId: string): Promise<void> {
    const deleted = (await missed()).filter((each) => each.jobId === jobId);
    await Promise.all(deleted.map((each) => keepForNext({ ...each, jobId: undefined })));
  }

  return {
    end,
    noteQuit: store.noteQuit,

    /** Tells that a client begins to work for the user who is signed in now. */
    notePayer(): void {
      const page = ofPage.getStore();
      if (page) page.payer ??= account() ?? undefined;
    },

    /** Sends a request, as an order if it costs something. */
    async call(asked: ServerCall, send: OwnServer['call']): Promise<ServerAnswer> {
      const cost = costOf(asked.path, asked.json);
      if (!cost) {
        const answer = await askUntilSure(asked, send);
        const asksFor = askedJob(asked);
        if (asksFor && isUnknown(answer)) await forgetJob(asksFor);
        const jobId = jobEndedBy(asked, answer);
        if (jobId) await end(jobId);
        return answer;
      }
      // A caller with an id of its own has stored that id, and repeats the request itself.
      const isOwn = cost.survives === 'by id' && isUuid(asRecord(asked.json)?.requestId);
      return isOwn ? send({ payer: ofPage.getStore()?.payer, ...asked }) : order(asked, cost, send);
    },

    /** The user's orders that may have reached the server, and whose result hasn't been stored. */
    open: async () => (await mine()).filter(isOpen),

    /** Those of all users. Each can only be fetched while its own user is signed in. */
    openOfAll: async () => (await store.list()).filter(isOpen),

    /** Names what the user has ordered and nothing brings any more. Each order is named to one page only. */
    async missed(): Promise<OrderName[]> {
      const told = (await missed()).filter(
        ({ jobId, isMade, name, wish }) =>
          !(jobId && !isMade && ASKED_FOR.includes(name!.kind)) && !onTheirWay.has(wish),
      );
      ofPage
        .getStore()
        ?.endings.push(() => Promise.all(told.map((each) => keepForNext({ ...each, name: undefined }))));
      return told.map(({ name }) => name!);
    },

    /**
     * Tells that the files of a job are on this computer, so that its user misses nothing. Until the job is confirmed, the
     * same wish gets them again.
     */
    async noteFetched(jobId: string): Promise<void> {
      const fetched = (await mine()).filter((each) => each.jobId === jobId && each.name);
      await Promise.all(fetched.map((each) => keepForNext({ ...each, name: undefined })));
    },

    /**
     * Fetches the texts whose answers were lost. They then wait here for the same wish, since the server forgets them
     * after a day. Returns whether nothing is left to fetch, for any user.
     */
    async fetchTexts(send: OwnServer['call']): Promise<boolean> {
      // Only those that are repeated by their `requestId` are stored with their content. Most are fetched by their features.
      const isLost = (order: Order) =>
        isOpen(order) && (!order.json || costOf(order.path as ServerAddress, order.json)?.isText);
      const nobody = newPageRequest(() => false);
      const fetchText = ({ path: address, wish, json = {} }: Order) => {
        const path = address as ServerAddress;
        const asked = {
          path,
          json,
          bearer: 'required',
          timeoutMs: TEXT_MS,
          maxBytes: LARGEST_ANSWER,
          // An answer that comes line by line can't be read without this. Its lines are kept for the same wish.
          onLine() {},
          onlyOpen: true,
        } as const;
        return ofPage.run(nobody, () => order(asked, costOf(path, json) ?? BY_KEY, send, wish));
      };
      const lost = (await mine()).filter((each) => isLost(each) && !onTheirWay.has(each.wish));
      const fetched = lost.map(fetchText);
      // The server may work on one for minutes, and the others shouldn't have to wait for that.
      const isSlow = sleep(slowMs, true as const, { ref: false });
      if ((await Promise.race([Promise.all(fetched), isSlow])) === true)
        for (const each of fetched) void each.then(onLostText, () => {});
      const unlaid = (await mine()).filter(
        (each) =>
          each.place !== undefined &&
          !each.isStopped &&
          each.answer &&
          isMissing(each) &&
          layers.has(each.path),
      );
      // A page may just be receiving one that has come since the last look.
      for (const each of unlaid.filter(({ id }) => unreceived.includes(id))) {
        const { id, path, place, answer } = each;
        const isLaid = await layers.get(path)!(place, answer!.body, id);
        if (isLaid === null) continue;
        // The application may end before the project is saved, so the same wish gets it again for an hour.
        const received = { receivedAt: now(), receivedFor: [String(asRecord(place)?.projectId ?? '')] };
        await keepForNext({ ...each, place: undefined, mayBeLost: undefined, ...(isLaid && received) });
      }
      unreceived = unlaid.map(({ id }) => id);
      return unlaid.length === 0 && !(await store.list()).some(isLost);
    },

    /** Whether results of this kind that were ordered for this project, or for none, come without another press. */
    areComing: async (kind: unknown, projectId?: unknown): Promise<boolean> =>
      (await mine()).some(
        (each) => isComing(each) && each.name?.kind === kind && asRecord(each.place)?.projectId === projectId,
      ),

    /** Tells how results from this path are laid into their place when they come without another press. */
    layWith: (path: PaidPath, lay: Lay) => void layers.set(path, lay),

    hasUnwrittenAnswer: store.hasUnwrittenAnswer,

    /**
     * Runs the handler of a page's request. `isWaiting` tells whether the page can still receive the answer. A paid one
     * names its orders, so that the page can give them back, and tells whether it is a repeated one.
     */
    async duringPageRequest<Result>(
      work: () => Result | Promise<Result>,
      isWaiting: () => boolean,
      madeFor?: string,
    ): Promise<Result> {
      const page = { ...newPageRequest(isWaiting, madeFor), payer: account() ?? undefined };
      const result = await ofPage.run(page, async () => work());
      const told = asRecord(result) ?? {};
      const failure = page.isUnstored ? 'unstored' : 'useless';
      if (isWaiting()) for (const end of page.endings) void end(told.ok === false ? failure : 'used');
      // The page was reloaded meanwhile, so its result has to come by itself.
      else if (page.orders.length > 0) onLostText?.();
      const { orders, isRepeated } = page;
      return told.ok === true && orders.length > 0 ? { ...result, orders, isRepeated } : result;
    },

    /**
     * Tells that the core can't store now what it has made for a page's request. The same request then gets the server's
     * answer again.
     */
    noteUnstored(): void {
      const page = ofPage.getStore();
      if (page) page.isUnstored = true;
    },

    /**
     * Tells that the core has stored what it has made for a page's request. Once the page knows, the answer isn't needed
     * any more, and the same request orders something new also after a restart.
     */
    noteStored(): void {
      const page = ofPage.getStore();
      if (page) page.isStored = true;
    },

    /** The ids of the orders that were answered for this request of a page. A repeated answer has the id of the first. */
    answeredOrders: (): readonly string[] => ofPage.getStore()?.answered ?? [],

    /** Takes answers back that a page has received and couldn't use. The same wishes then get them. */
    async giveBack(ids: readonly unknown[]): Promise<void> {
      const isGiven = ({ id }: Order) => ids.includes(id);
      for (const { receivedAt, mayBeLost: _, ...order } of (await store.list()).filter(isGiven)) {
        receivers.delete(order.id);
        if (receivedAt !== undefined) await keepForNext(order);
      }
    },

    /**
     * Confirms a job whose result only the page stores. If the page was closed before its answer, the order stays open,
     * and the same wish gets the same result. So it does if the page ends before it is saved, which is why the server is
     * told only after an hour.
     */
    async onceReceived(jobId: string, confirm: () => Promise<unknown>): Promise<void> {
      const page = ofPage.getStore();
      if (!page) return void (await confirm());
      const answered = (await mine()).find((each) => each.jobId === jobId);
      // An answer that names a file isn't kept here, so nothing has told the page yet which order it belongs to.
      if (answered && !page.orders.includes(answered.id)) {
        page.orders.push(answered.id);
        if (wasReceivedBy(page, answered)) page.isRepeated = true;
      }
      page.endings.push(async () => {
        const order = (await mine()).find((each) => each.jobId === jobId);
        if (order) await noteReceived(order, page);
        setTimeout(confirm, RECEIVED_KEPT_MS).unref();
      });
    },
  };
}

/** The server with the ledger in front of it. */
export function withLedger(server: OwnServer, ledger: Ledger): OwnServer {
  return {
    ...server,
    call: (asked) => ledger.call(asked, server.call),
    accessToken() {
      ledger.notePayer();
      return server.accessToken();
    },
  };
}
