import { createJsonStore } from '#kit/json-store.ts';
import { asRecord } from '#shared/record.ts';
import { KEEP_MS } from '../fetched-fields.ts';
import type { MyStat } from './requests.ts';
import { isMyStat, isStatTime, type MyStatsResult } from './stat-records.ts';

const MY_STATS_LOCAL_MAX = 500;

interface MyStatsState {
  /** When the last answer was stored. */
  fetchedAt: string | null;
  triedAt: string | null;
  /** When figures were last requested automatically. */
  autoTriedAt: string | null;
  stale: boolean;
  /** The figures by job id. They are deleted 30 days after `at`. */
  items: Record<string, { stat: MyStat; at: string }>;
  /** The file still contains figures that have been removed here. */
  hasDropped?: boolean;
}

const timeOrNull = (value: unknown) => (isStatTime(value) ? value : null);

function cleanItems(items: Record<string, unknown>, nowMs: number): MyStatsState['items'] {
  const kept = Object.entries(items).flatMap(([jobId, item]) => {
    const { stat, at } = asRecord(item) ?? {};
    const isGood = isMyStat(stat) && stat.jobId === jobId && isStatTime(at);
    return isGood && nowMs - Date.parse(at) < KEEP_MS ? [{ stat, at }] : [];
  });
  kept.sort((a, b) => Date.parse(a.at) - Date.parse(b.at) || (a.stat.jobId < b.stat.jobId ? -1 : 1));
  return Object.fromEntries(kept.slice(-MY_STATS_LOCAL_MAX).map((item) => [item.stat.jobId, item]));
}

export type MyStatsStore = ReturnType<typeof createMyStatsStore>;

export function createMyStatsStore({ filePath, now = Date.now }: { filePath: string; now?: () => number }) {
  const store = createJsonStore<MyStatsState>({
    filePath,
    now,
    parse(root) {
      const stored = asRecord(root.items);
      if (root.version !== 1 || !stored) return null;
      const items = cleanItems(stored, now());
      return {
        fetchedAt: timeOrNull(root.fetchedAt),
        triedAt: timeOrNull(root.triedAt),
        autoTriedAt: timeOrNull(root.autoTriedAt),
        stale: root.stale === true,
        items,
        hasDropped: Object.keys(items).length < Object.keys(stored).length,
      };
    },
    empty: () => ({ fetchedAt: null, triedAt: null, autoTriedAt: null, stale: false, items: {} }),
    toJson: (state) => ({ version: 1, ...state, hasDropped: undefined }),
  });

  const write = (next: (state: MyStatsState) => MyStatsState) =>
    store.change((before) => {
      const state = next(before);
      return { answer: state, state };
    });

  function tried(state: MyStatsState, auto: boolean) {
    const triedAt = new Date(now()).toISOString();
    return { ...state, triedAt, autoTriedAt: auto ? triedAt : state.autoTriedAt };
  }

  return {
    /** Reads the figures. When it resolves, expired ones have been deleted from the disk, too. */
    async read() {
      const { state, corrupt } = await store.read();
      return corrupt || state.hasDropped ? write((cleaned) => cleaned) : state;
    },

    merge: (result: MyStatsResult, { auto = false } = {}) =>
      write((before) => {
        // The 30 days count from the time at which the server fetched the figures, not from its answer.
        const at = new Date(Math.min(now(), Date.parse(result.fetchedAt))).toISOString();
        const answered = Object.fromEntries(result.items.map((stat) => [stat.jobId, { stat, at }]));
        const state = tried(before, auto);
        const items = cleanItems({ ...state.items, ...answered }, now());
        return { ...state, fetchedAt: state.triedAt, stale: result.stale, items };
      }),

    noteTry: ({ auto = false } = {}) => write((state) => tried(state, auto)),
    idle: store.idle,
  };
}
