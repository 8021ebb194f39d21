/** A stored list whose rows hold fetched values, which have to leave the disk when their time is over. */
import { createJsonStore } from '#kit/json-store.ts';
import { asRecord } from '#shared/record.ts';
import { firstOfEachId } from './fetched-fields.ts';

interface ExpiringListOptions<Row> {
  filePath: string;
  now: () => number;
  /** Null for a row that is no good. Calls `onExpired` when it drops values that the file still holds. */
  clean(row: unknown, nowMs: number, onExpired: () => void): Row | null;
}

export function createExpiringList<Row extends { id: string; seq: number }>(
  options: ExpiringListOptions<Row>,
) {
  const { filePath, now, clean } = options;
  const store = createJsonStore<{ rows: Row[]; freshlyExpired?: boolean }>({
    filePath,
    now,
    parse({ version, items }) {
      if (version !== 1 || !Array.isArray(items)) return null;
      let freshlyExpired = false;
      const onExpired = () => {
        freshlyExpired = true;
      };
      return {
        rows: firstOfEachId(items.flatMap((row) => clean(row, now(), onExpired) ?? [])),
        freshlyExpired,
      };
    },
    empty: () => ({ rows: [] }),
    toJson: ({ rows }) => ({ version: 1, items: rows }),
  });

  /** Without `rows` nothing is written. */
  const change = <Answer>(work: (rows: Row[]) => { answer: Answer; rows?: Row[] }) =>
    store.change((before) => {
      const { answer, rows } = work(before.rows);
      return { answer, state: rows && { rows } };
    });

  return {
    change,
    idle: store.idle,

    async read() {
      const { state, corrupt } = await store.read();
      if (state.freshlyExpired) await change((rows) => ({ answer: null, rows })).catch(() => {});
      return { rows: state.rows, corrupt };
    },

    /** Answers the changed row, or null when there is none of that id. */
    patch: (id: string, fields: Partial<Row>) =>
      change((rows) => {
        const at = rows.findIndex((row) => row.id === id);
        if (at < 0) return { answer: null };
        const row = { ...rows[at]!, ...fields };
        return { answer: row, rows: rows.with(at, row) };
      }),

    remove: (id: string) =>
      change((rows) => {
        const left = rows.filter((row) => row.id !== id);
        return left.length < rows.length ? { answer: true, rows: left } : { answer: false };
      }),
  };
}

export const nextSeq = (rows: readonly { seq: number }[]) => Math.max(0, ...rows.map(({ seq }) => seq)) + 1;

export type StoreFailure = (operation: string, error: unknown) => void;

/** Only the operation and the error's code reach the log: its message may name a path. */
export const storeFailureTo =
  (log: (line: string) => void): StoreFailure =>
  (operation, error) => {
    const code = asRecord(error)?.code;
    log(`${operation} ${typeof code === 'string' && /^[A-Z0-9_]{1,32}$/.test(code) ? code : 'failed'}`);
  };

/** For a channel that answers a store's failure with a plain no. */
export const orFailure =
  (fail: StoreFailure) =>
  <Answer>(operation: string, work: Promise<Answer>) =>
    work.catch((error) => {
      fail(operation, error);
      return { ok: false } as const;
    });
