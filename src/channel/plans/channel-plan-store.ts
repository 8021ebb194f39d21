import { createHash, randomUUID } from 'node:crypto';
import { userMark } from '#server/account/user-mark.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { finiteNumber } from '#shared/numbers.ts';
import { asRecord, textOf } from '#shared/record.ts';
import { createExpiringList, nextSeq } from '../expiring-list.ts';
import { clip } from '../fetched-fields.ts';
import {
  type ChannelPlan,
  cleanPlan,
  isPlanId,
  PLAN_NOTE_MAX,
  type PlanGround,
  planOfIdea,
} from './plan-records.ts';

const PLANS_MAX = 200;

/** `seq` keeps ideas from the same answer in the server's order. `by` is the `userMark` of who asked for them. */
type Row = ChannelPlan & { seq: number; by?: string };
type Added = { ok: true; items: ChannelPlan[] } | ReturnType<typeof failed>;

function cleanRow(value: unknown, nowMs: number, onExpired: () => void): Row | null {
  const plan = cleanPlan(value, nowMs, onExpired);
  if (!plan || !isPlanId(plan.id)) return null;
  const { seq, by } = asRecord(value)!;
  return { ...plan, seq: finiteNumber(seq) ?? 0, by: textOf(by) || undefined };
}

const viewOf = ({ seq: _seq, by: _by, ...plan }: Row): ChannelPlan => plan;

export type ChannelPlanStore = ReturnType<typeof createChannelPlanStore>;

interface PlanStoreOptions {
  filePath: string;
  /** The id of the user who is signed in. Each user has his own plans. */
  account(): string | null;
  now?: () => number;
}

export function createChannelPlanStore({ filePath, account, now = Date.now }: PlanStoreOptions) {
  const list = createExpiringList({ filePath, now, clean: cleanRow });
  const markNow = () => {
    const user = account();
    return user === null ? undefined : userMark(user);
  };
  const own = (rows: readonly Row[]) => rows.filter(({ by }) => !by || by === markNow());

  async function patch(id: unknown, fields: Partial<Row>): Promise<OkAnswer<{ item: ChannelPlan }>> {
    const row = isPlanId(id) && (await list.patch(id, fields));
    return row ? { ok: true, item: viewOf(row) } : { ok: false };
  }

  return {
    async list() {
      const { rows, corrupt } = await list.read();
      rows.sort((a, b) => Date.parse(b.createdAt) - Date.parse(a.createdAt) || a.seq - b.seq);
      return { items: own(rows).map(viewOf), corrupt };
    },

    room: async () => Math.max(0, PLANS_MAX - own((await list.read()).rows).length),

    /** The same order can bring its ideas again, for example after the page was reloaded. They are stored once. */
    async add(ideas: readonly unknown[], ground: PlanGround, order: string = randomUUID()): Promise<Added> {
      const nowMs = now();
      const idOf = (index: number) =>
        `p_${createHash('sha256').update(`${order} ${index}`).digest('hex').slice(0, 12)}`;
      const items = ideas.flatMap((idea, index) => planOfIdea(idea, ground, idOf(index), nowMs) ?? []);
      if (items.length === 0) return failed('invalid');
      return list.change<Added>((rows) => {
        const known = new Map(rows.map((row) => [row.id, row]));
        const fresh = items.filter(({ id }) => !known.has(id));
        if (own(rows).length + fresh.length > PLANS_MAX) return { answer: failed('full') };
        const added = fresh.map((plan, index) => ({ ...plan, seq: nextSeq(rows) + index, by: markNow() }));
        const stored = items.map((plan) => {
          const row = known.get(plan.id);
          return row ? viewOf(row) : plan;
        });
        return { answer: { ok: true, items: stored }, rows: [...rows, ...added] };
      });
    },

    remove: async (id: unknown) => ({ ok: isPlanId(id) && (await list.remove(id)) }),
    note: (id: unknown, text: unknown) => patch(id, { note: clip(text, PLAN_NOTE_MAX) }),
    made: (id: unknown, on: unknown) =>
      patch(id, { madeAt: on === true ? new Date(now()).toISOString() : null }),
    idle: list.idle,
  };
}
