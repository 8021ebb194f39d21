/** The one draft that is being built. The page builds it; here it is handed out, let through, and ended. */
import { isValidId } from '#shared/ids.ts';
import type { JobRow } from '#shell/stores/job-board.ts';
import type { NewestAnswer } from '../watch/check-feeds.ts';
import type { AutoDraftStore } from './auto-draft.ts';
import type { AutoDraftRow } from './draft-rows.ts';
import type { FinishAnswer, RunNowAnswer, RunNowRefusal, TakeAnswer } from './requests.ts';

/** "unknown": the account's confirmations could not be read. */
export type DraftConsent = 'ok' | 'blocked' | 'unknown';

/** Calls back when the page that asked is closed, has crashed or loads anew. Answers how to stop listening. */
export type WatchPage = (onGone: () => void) => () => void;

interface AutoDraftWork {
  ticket: string;
  videoId: string;
  projectId: string;
  acct: string;
  /** Once the server has been asked, the draft runs to its end. */
  asked: boolean;
  yielding: boolean;
  unwatch(): void;
}

interface DraftHandlerOptions {
  store: AutoDraftStore;
  acctNow(): string | null;
  readConsent(): Promise<DraftConsent>;
  /** Without the jobs of this project. */
  busyNow(exclude?: string): boolean;
  cancelWork(projectId: string): void;
  /** Never fails. */
  onFell(rows: AutoDraftRow[]): Promise<void>;
  onMade(row: AutoDraftRow): void;
  push(): void;
  latestVideo(): Promise<NewestAnswer>;
}

/** The download of a small model keeps nobody from working. */
export const isBusy = (rows: readonly Pick<JobRow, 'kind' | 'state'>[], downloads: number): boolean =>
  downloads > 0 ||
  rows.some(({ kind, state }) => kind !== 'model' && (state === 'waiting' || state === 'running'));

export type DraftHandlers = ReturnType<typeof makeAutoDraftHandlers>;

export function makeAutoDraftHandlers(options: DraftHandlerOptions) {
  const { store, acctNow, busyNow, onFell, onMade, push } = options;
  let work: AutoDraftWork | null = null;
  let stopping: Promise<unknown> = Promise.resolve();

  const readConsent = () => options.readConsent().catch((): DraftConsent => 'unknown');
  const mayRun = (ticket: unknown) => work !== null && work.ticket === ticket && !work.yielding;

  function release(): AutoDraftWork | null {
    const released = work;
    released?.unwatch();
    work = null;
    return released;
  }

  function cancelSteps({ projectId }: AutoDraftWork): void {
    try {
      options.cancelWork(projectId);
    } catch {
      // The draft ends all the same.
    }
  }

  function stopWork(): void {
    const stopped = release();
    if (!stopped) return;
    cancelSteps(stopped);
    stopping = store
      .finish({ ticket: stopped.ticket, ok: false, reason: 'stopped' })
      .then((row) => row && onFell([row]))
      .catch(() => {})
      .then(push);
  }

  async function takeFor(acct: string, projectId: string): Promise<TakeAnswer> {
    const { queued, working } = await store.stateOf(acct);
    if (queued === 0 && !working) return { wait: 'none' };
    // Only a consent that is known to be missing costs the videos their drafts.
    const consent = queued > 0 ? await readConsent() : 'ok';
    const busy = consent === 'unknown' || busyNow();
    const blocked = consent === 'blocked' ? 'consent' : undefined;
    const { answer, ended } = await store.take({ acct, projectId, busy, blocked });
    if (ended.some(({ reason, videoId }) => reason === 'stopped' && videoId === work?.videoId)) release();
    if (ended.length > 0) await onFell(ended);
    push();
    return answer;
  }

  async function whyNotNow(): Promise<RunNowRefusal | null> {
    const acct = acctNow();
    if (!acct) return 'login';
    if ((await readConsent()) !== 'ok') return 'consent';
    const { working, queued } = await store.stateOf(acct);
    if (working) return 'working';
    const left = await store.todayLeft(acct);
    if (left === 0) return 'cap';
    if (queued >= left) return 'waiting';
    const latest = await options.latestVideo().catch(() => null);
    if (!latest?.ok) return latest?.reason ?? 'feed';
    return (await store.enqueueNow(latest.item, acct)) ? null : 'same';
  }

  return {
    mayRun,
    stopWork,
    idle: () => stopping.then(store.idle),
    isQuiet: (projectId: string | null) => work !== null && work.projectId === projectId,

    async take(projectId: unknown, watchPage: WatchPage): Promise<TakeAnswer> {
      if (!isValidId(projectId)) return { wait: 'none' };
      const acct = acctNow();
      if (!acct) return { wait: 'login' };
      // From the start: a page that goes while it waits for its answer would hold the queue for hours.
      let isGone = false;
      const unwatch = watchPage(() => {
        isGone = true;
        if (work?.unwatch === unwatch) stopWork();
      });
      try {
        const answer = await takeFor(acct, projectId);
        if ('item' in answer) {
          const { ticket, videoId } = answer.item;
          work = { ticket, videoId, projectId, acct, asked: false, yielding: false, unwatch };
          if (isGone) stopWork();
        }
        return answer;
      } finally {
        if (work?.unwatch !== unwatch) unwatch();
      }
    },

    /** A draft never asks on behalf of another account. */
    mayAsk(ticket: unknown): boolean {
      if (!work || !mayRun(ticket)) return false;
      if (acctNow() === work.acct) work.asked = true;
      else stopWork();
      return work !== null;
    },

    /** Cuts the draft's running step when the user has begun heavy work; its `finish` then queues it again. */
    checkYield(): void {
      if (!work || work.asked || work.yielding || !busyNow(work.projectId)) return;
      work.yielding = true;
      cancelSteps(work);
    },

    async finish(payload: Readonly<Record<string, unknown>>): Promise<FinishAnswer> {
      const { ticket, projectId, clips, reason } = payload;
      const finished = work?.ticket === ticket ? release() : null;
      if (finished?.yielding && (await store.requeue(finished.ticket).catch(() => false))) {
        push();
        return { ok: true, requeued: true };
      }
      const row = await store
        .finish({
          ticket,
          ok: payload.ok === true && finished !== null && finished.projectId === projectId,
          projectId: finished?.projectId,
          reason,
          clips: Number.isInteger(clips) ? Number(clips) : 0,
        })
        .catch(() => undefined);
      if (!row) return { ok: false };
      if (row.state === 'made') onMade(row);
      else await onFell([row]);
      push();
      return { ok: true };
    },

    /** Queues the newest video of the channels that have drafts on, without waiting for a check. */
    async runNow(): Promise<RunNowAnswer> {
      const reason = await whyNotNow().catch(() => 'failed' as const);
      if (reason) return { ok: false, reason };
      push();
      return { ok: true };
    },
  };
}
