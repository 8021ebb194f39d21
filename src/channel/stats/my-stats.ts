/** Views and likes of the user's posts on YouTube. The posts are taken from the core's record, never from the page. */
import type { RegisterHandle } from '#bridge/contract.ts';
import { failed } from '#shared/answer.ts';
import { DAY_MS } from '../fetched-fields.ts';
import type { PublishLedger } from '../publish/publish-ledger.ts';
import type { MyStatsClient } from './my-stats-client.ts';
import type { MyStatsStore } from './my-stats-store.ts';
import type { MyStatsView, RefreshAnswer } from './requests.ts';
import { isJobId, JOBS_MAX } from './stat-records.ts';

const RECENT_MS = 10 * 60_000;
const AUTO_EVERY_MS = DAY_MS;
const AUTO_RETRY_MS = 60 * 60_000;

interface MyStatsServices {
  register: RegisterHandle;
  ledger: Pick<PublishLedger, 'snapshot'>;
  store: MyStatsStore;
  client: MyStatsClient;
  isSignedIn(): boolean;
  log(line: string): void;
  now?: () => number;
}

type Rows = MyStatsView['rows'];

export function registerMyStats(services: MyStatsServices) {
  const { register, ledger, store, client, isSignedIn, log, now = Date.now } = services;
  // A clock that was ahead for a while has left a time in the future.
  const isWithin = (time: string | null | undefined, ms: number) =>
    !!time && Math.abs(now() - Date.parse(time)) < ms;
  const readState = () => store.read().catch(() => null);
  let isBusy = false;

  async function ledgerRows() {
    const { entries, unreadable } = await ledger.snapshot().catch(() => ({ entries: [], unreadable: true }));
    const newest = new Map<string, Rows[number]>();
    const sorted = entries.toSorted((a, b) => Date.parse(b.at) - Date.parse(a.at));
    for (const { platform, state, jobId, payload, at } of sorted) {
      if (platform === 'youtube' && state === 'ok' && isJobId(jobId) && !newest.has(jobId))
        newest.set(jobId, { jobId, title: payload.title, at });
    }
    const rows = [...newest.values()].slice(0, JOBS_MAX);
    return { rows, more: newest.size - rows.length, unreadable };
  }

  async function fetchAndStore(rows: Rows, auto: boolean): Promise<RefreshAnswer> {
    const answer = (await client.supported())
      ? await client.fetch(rows.map(({ jobId }) => jobId))
      : failed('unavailable');
    if (!answer.ok) {
      await store.noteTry({ auto }).catch(() => {});
      return answer;
    }
    const state = await store.merge(answer.result, { auto }).catch(() => null);
    return state ? { ok: true, fetchedAt: state.fetchedAt!, stale: state.stale } : failed('failed');
  }

  async function pull(rows: Rows, auto: boolean) {
    const answer = await fetchAndStore(rows, auto);
    const outcome = answer.ok ? `ok${answer.stale ? ' stale' : ''}` : answer.reason;
    log(`refresh ${auto ? 'auto' : 'press'} n=${rows.length} -> ${outcome}`);
    return answer;
  }

  async function alone<Answer>(whileBusy: Answer, work: () => Promise<Answer>): Promise<Answer> {
    if (isBusy) return whileBusy;
    isBusy = true;
    try {
      return await work();
    } finally {
      isBusy = false;
    }
  }

  register('qx:shorts:my-stats:get', async () => {
    const [{ rows, more, unreadable }, state] = await Promise.all([ledgerRows(), readState()]);
    const stats = rows.flatMap(({ jobId }) => state?.items[jobId]?.stat ?? []);
    return {
      ok: state !== null,
      signedIn: isSignedIn(),
      fetchedAt: state?.fetchedAt ?? null,
      stale: state?.stale === true,
      items: Object.fromEntries(stats.map((stat) => [stat.jobId, stat])),
      rows,
      more,
      ...(unreadable && { ledgerBroken: true }),
    };
  });

  register('qx:shorts:my-stats:refresh', () =>
    alone<RefreshAnswer>(failed('busy'), async () => {
      if (!isSignedIn()) return failed('auth');
      const { rows } = await ledgerRows();
      if (rows.length === 0) return { ok: true, empty: true };
      if (isWithin((await readState())?.fetchedAt, RECENT_MS)) return { ok: true, recent: true };
      return pull(rows, false);
    }),
  );

  return {
    /** Requests new figures at the start; null when none were needed. */
    async autoOnLaunch() {
      // Always read first, because that deletes expired figures from the disk.
      const state = await readState();
      return alone(null, async () => {
        if (!state || !isSignedIn()) return null;
        if (isWithin(state.fetchedAt, AUTO_EVERY_MS) || isWithin(state.autoTriedAt, AUTO_RETRY_MS))
          return null;
        const { rows } = await ledgerRows();
        return rows.length > 0 ? pull(rows, true) : null;
      });
    },
  };
}
