/** Limits how many posts can be scheduled from drafts in a day. It only counts, and doesn't render or send anything. */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import type { RequestFrame } from '#bridge/request-frame.ts';
import { createJsonStore } from '#kit/json-store.ts';
import { localDay } from '#shared/local-time.ts';
import { clamp } from '#shared/numbers.ts';
import { asRecord, listOf } from '#shared/record.ts';
import { firstOfEach } from '../watch/watch-rules.ts';
import { isAccountTag, isDay, isJobId, isoTime, isTicket, timeOrEpoch } from './account-day.ts';
import { DAY_MAX } from './draft-rules.ts';
import type { DaySlots } from './requests.ts';

/**
 * Shared by all accounts. New rows are appended, so the cut drops the oldest.
 */
const KEEP_ROWS = 300;
/** Reservations older than this no longer count. They remain when the application quits before the posts are sent. */
const PENDING_STALE_MS = 2 * 3_600_000;

const NO_SLOTS: DaySlots = { ticket: null, count: 0, left: 0 };
/**
 * The answer when nobody is signed in or the file fails. With left at 0, an unknown count never
 * looks like free places.
 */
const NO_DAY = { used: 0, left: 0, dayMax: DAY_MAX };

interface DraftPublishRow {
  acct: string;
  day: string;
  ticket: string;
  state: 'pending' | 'done';
  /** The number of reserved posts, and after sending, that of the posts that were really scheduled. */
  count: number;
  at: string;
  jobIds: string[];
}

/**
 * Filters before it cuts, so an invalid id doesn't take the place of a valid one.
 */
const jobIdsOf = (value: unknown, max: number) => listOf(value).filter(isJobId).slice(0, max);

/**
 * Returns an empty list for a row that can't be used, which flatMap then drops.
 */
function rowOf(value: unknown): DraftPublishRow | [] {
  const { acct, day, ticket, state, count: given, at, jobIds } = asRecord(value) ?? {};
  const count = Number(given);
  if (!isAccountTag(acct) || !isDay(day) || !isTicket(ticket)) return [];
  if ((state !== 'pending' && state !== 'done') || !Number.isInteger(count) || count < 0 || count > DAY_MAX)
    return [];
  return { acct, day, ticket, state, count, at: timeOrEpoch(at), jobIds: jobIdsOf(jobIds, DAY_MAX) };
}

const rowsOf = (rows: readonly unknown[]) =>
  firstOfEach(rows.flatMap(rowOf), ({ ticket }) => ticket).slice(-KEEP_ROWS);

/** All functions reject when the file can't be read or written. */
export function createDraftPublish({ dir, now = Date.now }: { dir: string; now?: () => number }) {
  const file = createJsonStore<DraftPublishRow[]>({
    filePath: join(dir, 'draft-publish.json'),
    // Without a list of rows the result is null and not an empty list, which would mean that no
    // post has been used.
    parse: ({ rows }) => (Array.isArray(rows) ? rowsOf(rows) : null),
    empty: () => [],
    toJson: (rows) => ({ rows: rowsOf(rows) }),
  });

  // Sums the account's rows of the current local day. With one post done and two pending, 3 are
  // used and none is left; once the pending row is over two hours old, 1 is used and 2 are left.
  // At exactly two hours it still counts.
  function today(rows: DraftPublishRow[], acct: string) {
    const used = rows
      .filter((row) => row.acct === acct && row.day === localDay(now()))
      .filter(({ state, at }) => state === 'done' || now() - Date.parse(at) <= PENDING_STALE_MS)
      .reduce((sum, { count }) => sum + count, 0);
    return { used, left: Math.max(0, DAY_MAX - used), dayMax: DAY_MAX };
  }

  return {
    list: async (acct: string) => today((await file.read()).state, acct),

    // Counts and reserves within the same change, so the new row rests on the rows that were just
    // counted.
    take: (acct: string, wanted: unknown) =>
      file.change<DaySlots>((rows) => {
        const { left } = today(rows, acct);
        // Grants what is left when more is wanted. With 1 left, 5 becomes 1; 2.7 is rounded down
        // to 2, and text that is no number becomes 0.
        const count = clamp(Math.floor(Number(wanted)) || 0, 0, left);
        if (count === 0) return { answer: { ticket: null, count, left } };
        const [ticket, day, at] = [randomUUID(), localDay(now()), isoTime(now())];
        return {
          answer: { ticket, count, left: left - count },
          state: [...rows, { acct, day, ticket, state: 'pending', count, at, jobIds: [] }],
        };
      }),

    // Turns a reservation into the real count and so gives unused places back: 2 reserved and one
    // valid job id leave a count of 1. Only a pending row matches, so a second call with the same
    // ticket gets null and changes nothing.
    done: (ticket: unknown, given: unknown) =>
      file.change<{ count: number } | null>((rows) => {
        const row = rows.find((each) => each.state === 'pending' && each.ticket === ticket);
        if (!row) return { answer: null };
        const jobIds = jobIdsOf(given, row.count);
        Object.assign(row, { state: 'done', count: jobIds.length, jobIds });
        return { answer: { count: jobIds.length }, state: rows };
      }),
  };
}

export function registerDraftPublishIpc(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  gate: ReturnType<typeof createDraftPublish>,
  acctNow: () => string | null,
): void {
  handle('qx:shorts:draft-publish:take', (_event, payload) => {
    const acct = acctNow();
    return acct ? gate.take(acct, payload?.count).catch(() => NO_SLOTS) : NO_SLOTS;
  });
  // The row is found by its ticket alone, so a reservation can be settled even if the account has
  // changed since it was made.
  handle('qx:shorts:draft-publish:done', (_event, payload) =>
    gate.done(payload?.ticket, payload?.jobIds).catch(() => null),
  );
  handle('qx:shorts:draft-publish:list', () => {
    const acct = acctNow();
    return acct ? gate.list(acct).catch(() => NO_DAY) : NO_DAY;
  });
}
