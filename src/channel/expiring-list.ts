/** A stored list with data fetched from other sites. That data must be deleted from the disk after a certain time. */
import { createJsonStore } from '#kit/json-store.ts';
import { asRecord } from '#shared/record.ts';
import { firstOfEachId } from './fetched-fields.ts';

interface ExpiringListOptions<Row> {
  filePath: string;
  now: () => number;
  /**
   * Checks a row; null for an invalid one. Calls `onExpired` when it removes outdated data that the file still
   * contains.
   */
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

  /** Changes the list. Without `rows` in the result nothing is written. */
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

    /** Changes one row and returns it; null when no row has this id. */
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

/** Logs only the operation and the error's code, because the message may contain a path. */
export const storeFailureTo =
  (log: (line: string) => void): StoreFailure =>
  (operation, error) => {
    const code = asRecord(error)?.code;
    log(`${operation} ${typeof code === 'string' && /^[A-Z0-9_]{1,32}$/.test(code) ? code : 'failed'}`);
  };

/** For a channel whose answer gives no reason when the store fails. */
export const orFailure =
  (fail: StoreFailure) =>
  <Answer>(operation: string, work: Promise<Answer>) =>
    work.catch((error) => {
      fail(operation, error);
      return { ok: false } as const;
    });
