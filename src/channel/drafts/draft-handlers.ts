/**
 * Manages the draft that is being made. The page does the work; this module starts it, checks each step, and ends it.
 */
import { isValidId } from '#shared/ids.ts';
import type { JobRow } from '#shell/stores/job-board.ts';
import type { NewestAnswer } from '../watch/check-feeds.ts';
import type { AutoDraftStore, FinishRequest } from './auto-draft.ts';
import type { AutoDraftRow } from './draft-rows.ts';
import type { FinishAnswer, RunNowAnswer, RunNowRefusal, TakeAnswer } from './requests.ts';

/** Whether the user agreed to drafts. "unknown" means that this could not be read. */
export type DraftConsent = 'ok' | 'blocked' | 'unknown';

/** Calls `onGone` when the page is closed, crashes or reloads. Returns a function that stops watching. */
export type WatchPage = (onGone: () => void) => () => void;

interface AutoDraftWork {
  ticket: string;
  videoId: string;
  projectId: string;
  acct: string;
  /** The draft has sent a request to the server, so it is no longer interrupted. */
  asked: boolean;
  yielding: boolean;
  /** The path of its video. */
  source?: string;
  unwatch(): void;
}

interface DraftHandlerOptions {
  store: AutoDraftStore;
  acctNow(): string | null;
  readConsent(): Promise<DraftConsent>;
  /** The ids of the channels for which automatic drafts are switched on. */
  switchedOn(): Promise<string[]>;
  /** Whether other heavy work is running. `exclude` is a project whose jobs don't count. */
  busyNow(exclude?: string): boolean;
  cancelWork(projectId: string): void;
  /** Called with skipped or failed drafts. Never rejects. */
  onFell(rows: AutoDraftRow[]): Promise<void>;
  onMade(row: AutoDraftRow): void;
  push(): void;
  latestVideo(): Promise<NewestAnswer>;
}

/** Whether heavy work is running. Downloading a model isn't heavy enough to count. */
export const isBusy = (rows: readonly Pick<JobRow, 'kind' | 'state'>[], downloads: number): boolean =>
  downloads > 0 ||
  rows.some(({ kind, state }) => kind !== 'model' && (state === 'waiting' || state === 'running'));

export type DraftHandlers = ReturnType<typeof makeAutoDraftHandlers>;

export function makeAutoDraftHandlers(options: DraftHandlerOptions) {
  const { store, acctNow, busyNow, onFell, onMade, push } = options;
  let work: AutoDraftWork | null = null;
  let stopping: Promise<unknown> = Promise.resolve();
  /** An end that the disk has refused. Until it is written, no other draft can start. */
  let unwritten: FinishRequest | null = null;

  const readConsent = () => options.readConsent().catch((): DraftConsent => 'unknown');
  function mayRun(ticket: unknown): boolean {
    checkAccount();
    return work !== null && work.ticket === ticket && !work.yielding;
  }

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
      // The error is ignored, because the draft has ended anyway.
    }
  }

  /** Returns whether the draft was still in progress. Rejects when the disk refuses. */
  async function end(request: FinishRequest): Promise<boolean> {
    const row = await store.finish(request).catch((error) => {
      unwritten ??= request;
      throw error;
    });
    unwritten = null;
    if (row?.state === 'made') onMade(row);
    else if (row) await onFell([row]);
    if (row) push();
    return row !== undefined;
  }

  function stopWork(): void {
    const stopped = release();
    if (!stopped) return;
    // The answer to a paid request is kept, and the user gets it when he makes the clips himself.
    if (!stopped.asked) cancelSteps(stopped);
    stopping = end({ ticket: stopped.ticket, ok: false, reason: 'stopped' }).catch(() => {});
  }

  /** Ends the draft when another account has signed in, since that account would pay for the rest. */
  function checkAccount(): void {
    const acct = acctNow();
    if (work && !work.asked && acct && acct !== work.acct) stopWork();
  }

  async function takeFor(acct: string, projectId: string): Promise<TakeAnswer> {
    if (unwritten) await end(unwritten);
    const { queued, working } = await store.stateOf(acct);
    if (queued === 0 && !working) return { wait: 'none' };
    // Videos are skipped only when the consent is certainly missing. If it is unknown, they wait.
    const consent = queued > 0 ? await readConsent() : 'ok';
    const busy = consent === 'unknown' || busyNow();
    const blocked = consent === 'blocked' ? 'consent' : undefined;
    const switchedOn = await options.switchedOn().catch(() => null);
    const { answer, ended } = await store.take({ acct, projectId, busy, blocked, switchedOn });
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
    checkAccount,
    stopWork,
    idle: () => stopping.then(store.idle),
    noteSource(videoPath: string): void {
      if (work) work.source = videoPath;
    },
    /** The draft's video must stay although no project names it until the draft is finished. */
    usedSources: async () => (work?.source ? [work.source] : []),
    isQuiet: (projectId: string | null) => work !== null && work.projectId === projectId,

    async take(projectId: unknown, watchPage: WatchPage): Promise<TakeAnswer> {
      if (!isValidId(projectId)) return { wait: 'none' };
      const acct = acctNow();
      if (!acct) return { wait: 'login' };
      // The page is watched from the beginning. If it closed while waiting for this result, the queue would be blocked
      // for hours.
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

    /** Whether the draft may send requests to the server. It must not when another account has signed in. */
    mayAsk(ticket: unknown): boolean {
      if (!work || !mayRun(ticket)) return false;
      if (acctNow() === work.acct) work.asked = true;
      else stopWork();
      return work !== null;
    },

    /** Interrupts the draft when the user starts heavy work. `finish` then puts it back into the queue. */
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
      const ok = await end({
        ticket,
        ok: payload.ok === true && finished !== null && finished.projectId === projectId,
        projectId: finished?.projectId,
        reason,
        clips: Number.isInteger(clips) ? Number(clips) : 0,
      }).catch(() => false);
      return { ok };
    },

    /** Adds the newest video of all channels with automatic drafts immediately, without waiting for the next check. */
    async runNow(): Promise<RunNowAnswer> {
      const reason = await whyNotNow().catch(() => 'failed' as const);
      if (reason) return { ok: false, reason };
      push();
      return { ok: true };
    },
  };
}
