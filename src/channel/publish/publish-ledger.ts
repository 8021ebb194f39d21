/** The core's own record of all publishing. An entry is written to the disk before its video is sent. */
import { randomUUID } from 'node:crypto';
import { isAbsolute } from 'node:path';
import type { PostedFilm, SeenMark } from '#exports/library/requests.ts';
import { publishOptionsOf } from '#exports/publish-fields.ts';
import { createJsonStore } from '#kit/json-store.ts';
import { notSaved } from '#kit/not-saved.ts';
import { same } from '#shared/project/checks/fields.ts';
import { asRecord } from '#shared/record.ts';
import { isPrivacy, POST_LIMITS, type PublishPayload, postTextsOf, type SocialJob } from '#shared/social.ts';
import type { LedgerView } from './requests.ts';

export const LEDGER_MAX = 500;
const ID_MAX = 64;
/** How far the clocks of this computer and the server may differ. */
const CLOCK_MS = 10 * 60_000;
/** Within this time after its entry, even a large video has been uploaded over a slow line. */
const LONGEST_UPLOAD_MS = 24 * 60 * 60_000;
const FINGERPRINT = /^\d+:[0-9a-f]{64}$/;

export interface PublishLedgerEntry {
  id: string;
  /** "sent" remains when no answer came, because the video may have been published. */
  state: 'sent' | 'ok';
  jobId: string | null;
  fingerprint: string;
  filePath: string;
  accountId: string;
  platform: string;
  payload: PublishPayload;
  at: string;
  /** The failed job that this upload repeats. */
  retryOf: string | null;
  /** When the server last repeated this job itself. */
  retriedAt?: string;
  /** The user took this upload over, and may have published the file by hand. */
  byHand?: true;
  /** The post was cancelled before it went out, and the user didn't take it over. */
  canceled?: true;
  /** The earliest time at which the post can have failed, by this computer's clock. */
  failedAt?: string;
}

type Entry = PublishLedgerEntry;
type Begun = Pick<Entry, 'fingerprint' | 'filePath' | 'accountId' | 'platform' | 'payload'> & {
  retryOf?: string | null;
};

const isText = (value: unknown, min: number, max: number): value is string =>
  typeof value === 'string' && value.length >= min && value.length <= max;
const isId = (value: unknown): value is string => isText(value, 1, ID_MAX);
const isTime = (value: unknown): value is string =>
  typeof value === 'string' && !Number.isNaN(Date.parse(value));

function payloadOf(value: unknown): PublishPayload | null {
  const { title, description, tags, privacy, options: given, scheduledAt } = asRecord(value) ?? {};
  if (!isText(title, 1, POST_LIMITS.title) || !isText(description, 0, POST_LIMITS.description)) return null;
  if (!Array.isArray(tags) || tags.length > POST_LIMITS.tags || !isPrivacy(privacy)) return null;
  if (!tags.every((tag) => isText(tag, 1, POST_LIMITS.tag))) return null;
  const payload: PublishPayload = { title, description, tags: [...tags], privacy };
  const options = publishOptionsOf(given);
  if (options) payload.options = options;
  else if (given !== undefined && JSON.stringify(given) !== '{}') return null;
  if (isTime(scheduledAt)) payload.scheduledAt = scheduledAt;
  else if (scheduledAt !== undefined) return null;
  return payload;
}

function entryOf(value: unknown): Entry | null {
  const row = asRecord(value) ?? {};
  const { id, state, jobId, fingerprint, filePath, accountId, platform, at, retryOf, retriedAt } = row;
  const payload = payloadOf(row.payload);
  if (!payload || !isId(id) || !isId(accountId) || !isTime(at)) return null;
  if (state !== 'ok' && state !== 'sent') return null;
  if (!isId(jobId) && (jobId !== null || state === 'ok')) return null;
  if (typeof fingerprint !== 'string' || !FINGERPRINT.test(fingerprint)) return null;
  if (typeof filePath !== 'string' || !isAbsolute(filePath)) return null;
  if (typeof platform !== 'string' || !/^[a-z]{2,16}$/.test(platform)) return null;
  if (retryOf !== null && !isId(retryOf)) return null;
  const entry: Entry = { id, state, jobId, fingerprint, filePath, accountId, platform, payload, at, retryOf };
  if (row.byHand === true) entry.byHand = true;
  if (row.canceled === true) entry.canceled = true;
  if (isTime(row.failedAt)) entry.failedAt = row.failedAt;
  if (retriedAt === undefined) return entry;
  return isTime(retriedAt) ? { ...entry, retriedAt } : null;
}

function capped(rows: Entry[]): Entry[] {
  if (rows.length <= LEDGER_MAX) return rows;
  const oldestFirst = rows.toSorted((a, b) => Date.parse(a.at) - Date.parse(b.at));
  const dropped = new Set(oldestFirst.slice(0, rows.length - LEDGER_MAX));
  return rows.filter((row) => !dropped.has(row));
}

function mayHaveMade({ accountId, payload, at }: Entry, job: SocialJob): boolean {
  const passedMs = Date.parse(job.createdAt ?? '') - Date.parse(at);
  const isThen = passedMs > -CLOCK_MS && passedMs < LONGEST_UPLOAD_MS;
  return isThen && job.accountId === accountId && same(postTextsOf(job), postTextsOf(payload));
}

/** The jobs of uploads whose answer was lost, by entry id. Where several fit, none is taken. */
function foundJobs(rows: readonly Entry[], jobs: readonly SocialJob[]): Map<string, string> {
  const unanswered = rows.filter(({ state }) => state === 'sent');
  const free = jobs.filter(({ id }) => isId(id) && !rows.some(({ jobId }) => jobId === id));
  const pairs = unanswered.flatMap((row) =>
    free.filter((job) => mayHaveMade(row, job)).map((job) => [row.id, job.id] as const),
  );
  const isOnly = ([rowId, jobId]: (typeof pairs)[number]) =>
    pairs.filter(([otherRow, otherJob]) => otherRow === rowId || otherJob === jobId).length === 1;
  return new Map(pairs.filter(isOnly));
}

export type PublishLedger = ReturnType<typeof createPublishLedger>;

export function createPublishLedger({ filePath, now = Date.now }: { filePath: string; now?: () => number }) {
  const store = createJsonStore<Entry[]>({
    filePath,
    parse: ({ entries }) => (Array.isArray(entries) ? entries.flatMap((row) => entryOf(row) ?? []) : null),
    empty: () => [],
    toJson: (entries) => ({ version: 1, entries }),
    now,
  });
  const nowText = () => new Date(now()).toISOString();
  /**
   * Entries that aren't on the disk yet. When the disk is full they stay here, so that this run still knows about its
   * posts.
   */
  let unwritten: Entry[] = [];
  const withUnwritten = (rows: Entry[]) => [
    ...rows,
    ...unwritten.filter(({ id }) => !rows.some((row) => row.id === id)),
  ];
  const list = async () => withUnwritten((await store.read()).state);

  async function write(): Promise<void> {
    const written = await store.change((rows) => ({ answer: unwritten, state: capped(withUnwritten(rows)) }));
    unwritten = unwritten.filter(({ id }) => !written.some((row) => row.id === id));
  }

  /** Changes the entries that `isMeant` selects. If there are none, nothing is written. */
  function replace(isMeant: (row: Entry) => boolean, by: (row: Entry) => Entry[]) {
    const changed = (rows: Entry[]) => rows.flatMap((row) => (isMeant(row) ? by(row) : row));
    unwritten = changed(unwritten);
    return store.change((rows) => ({
      answer: undefined,
      state: rows.some(isMeant) ? changed(rows) : undefined,
    }));
  }

  return {
    async begin({ retryOf = null, ...begun }: Begun): Promise<string> {
      const row = entryOf({ ...begun, id: randomUUID(), state: 'sent', jobId: null, at: nowText(), retryOf });
      if (!row) throw new Error('publish-ledger: invalid entry');
      unwritten = [...unwritten, row];
      await write().catch(notSaved('sent post'));
      return row.id;
    },

    /** Records the result of an upload. An entry with an unknown result stays unchanged. */
    async settle(id: string, { jobId, drop }: { jobId?: unknown; drop?: true }) {
      const isMeant = (row: Entry) => row.id === id;
      if (drop) await replace(isMeant, () => []);
      else if (isId(jobId)) await replace(isMeant, (row) => [{ ...row, state: 'ok', jobId }]);
    },

    /** Notes what has become of uploads whose answer was lost, so that they can be repeated if they failed. */
    async recognize(jobs: readonly SocialJob[]) {
      const found = foundJobs(await list(), jobs);
      if (found.size > 0)
        await replace(
          ({ id, state }) => state === 'sent' && found.has(id),
          (row) => [{ ...row, state: 'ok', jobId: found.get(row.id)! }],
        );
      const canceled = new Set(jobs.filter(({ status }) => status === 'canceled').map(({ id }) => id));
      await replace(
        (row) => !row.canceled && !row.byHand && canceled.has(row.jobId ?? ''),
        (row) => [{ ...row, canceled: true }],
      );
      const failures = new Map(
        jobs.flatMap(({ id, status, updatedAt }) =>
          status === 'failed' && isTime(updatedAt) ? [[id, Date.parse(updatedAt)]] : [],
        ),
      );
      await replace(
        (row) => !row.failedAt && failures.has(row.jobId ?? ''),
        (row) => {
          const at = Math.min(failures.get(row.jobId!)!, now()) - CLOCK_MS;
          return [{ ...row, failedAt: new Date(at).toISOString() }];
        },
      );
    },

    touch: (jobId: string) =>
      replace(
        (row) => row.jobId === jobId,
        (row) => [{ ...row, retriedAt: nowText() }],
      ),

    noteByHand: (jobId: string) =>
      replace(
        (row) => row.jobId === jobId && !row.byHand,
        ({ canceled: _, ...row }) => [{ ...row, byHand: true }],
      ),

    /** Rejects when the file exists but can't be read. `unreadable` means that its content is damaged. */
    async snapshot() {
      const { state, corrupt } = await store.read();
      return { entries: withUnwritten(state), unreadable: corrupt };
    },
    list,
    byJob: async (jobId: string) => (await list()).find((row) => row.jobId === jobId) ?? null,
    hasUnwritten: () => unwritten.length > 0,
    /** Tries again to write the remaining entries, since there may be free space now. */
    async idle() {
      if (unwritten.length > 0) await write().catch(notSaved('sent post'));
      await store.idle();
    },
  };
}

export const seenMarks = (rows: readonly Entry[], fingerprint: string): SeenMark[] =>
  rows
    .filter((row) => row.fingerprint === fingerprint)
    .map(({ accountId, platform, at, state, jobId, byHand }) => ({
      accountId,
      platform,
      at,
      state,
      jobId,
      byHand,
    }));

/**
 * The jobs that an entry repeats. Sending the same file to the same account again counts, too, because jobs that had
 * failed by then must not run any more. A cancelled post repeats nothing.
 */
function repeatsOf(rows: readonly Entry[], at: number): string[] {
  const { retryOf, fingerprint, accountId, canceled, at: begun } = rows[at]!;
  if (canceled) return [];
  if (retryOf) return [retryOf];
  const isRepeated = (row: Entry) =>
    !row.canceled &&
    !(Date.parse(row.failedAt ?? '') > Date.parse(begun)) &&
    row.fingerprint === fingerprint &&
    row.accountId === accountId;
  return rows.slice(0, at).flatMap((row) => (row.jobId && isRepeated(row) ? [row.jobId] : []));
}

export const repeatedJobs = (rows: readonly Entry[]) =>
  new Set(rows.flatMap((_row, at) => repeatsOf(rows, at)));

interface ViewFacts {
  isFile(path: string): Promise<boolean>;
  filmOf(fingerprint: string, path: string): PostedFilm | undefined;
  attempted: readonly string[];
}

/** The entries for the calendar, without paths. */
export async function ledgerView(
  rows: readonly Entry[],
  { isFile, filmOf, attempted }: ViewFacts,
): Promise<LedgerView> {
  const present = new Map<string, boolean>();
  const entries: LedgerView['entries'] = [];
  const unanswered: string[] = [];
  for (const [place, row] of rows.entries()) {
    const { state, jobId, accountId, platform, at, filePath, payload, byHand } = row;
    const repeats = repeatsOf(rows, place);
    if (state === 'sent') unanswered.push(...repeats);
    if (!jobId) continue;
    const fileOk = present.get(filePath) ?? (await isFile(filePath));
    present.set(filePath, fileOk);
    const text = { title: payload.title, description: payload.description, tags: [...payload.tags] };
    const film = filmOf(row.fingerprint, filePath);
    entries.push({ jobId, accountId, platform, at, repeats, fileOk, byHand, text, film });
  }
  const unrecorded = attempted.filter((id) => !rows.some((row) => row.retryOf === id));
  return { entries, unsure: [...new Set([...unanswered, ...unrecorded])] };
}
