import { createHash, randomUUID } from 'node:crypto';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { finiteNumber } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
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

/** `seq` keeps ideas from the same answer in the server's order. */
type Row = ChannelPlan & { seq: number };
type Added = { ok: true; items: ChannelPlan[] } | ReturnType<typeof failed>;

function cleanRow(value: unknown, nowMs: number, onExpired: () => void): Row | null {
  const plan = cleanPlan(value, nowMs, onExpired);
  return plan && isPlanId(plan.id) ? { ...plan, seq: finiteNumber(asRecord(value)?.seq) ?? 0 } : null;
}

const viewOf = ({ seq: _seq, ...plan }: Row): ChannelPlan => plan;

export type ChannelPlanStore = ReturnType<typeof createChannelPlanStore>;

export function createChannelPlanStore({
  filePath,
  now = Date.now,
}: {
  filePath: string;
  now?: () => number;
}) {
  const list = createExpiringList({ filePath, now, clean: cleanRow });

  async function patch(id: unknown, fields: Partial<Row>): Promise<OkAnswer<{ item: ChannelPlan }>> {
    const row = isPlanId(id) && (await list.patch(id, fields));
    return row ? { ok: true, item: viewOf(row) } : { ok: false };
  }

  return {
    async list() {
      const { rows, corrupt } = await list.read();
      rows.sort((a, b) => Date.parse(b.createdAt) - Date.parse(a.createdAt) || a.seq - b.seq);
      return { items: rows.map(viewOf), corrupt };
    },

    room: async () => Math.max(0, PLANS_MAX - (await list.read()).rows.length),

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
        if (rows.length + fresh.length > PLANS_MAX) return { answer: failed('full') };
        const added = fresh.map((plan, index) => ({ ...plan, seq: nextSeq(rows) + index }));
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
