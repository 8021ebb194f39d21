import type { Ledger } from '#server/orders/ledger.ts';
import { failed } from '#shared/answer.ts';
import { asRecord, listOf } from '#shared/record.ts';
import type { DiscoverStore } from '../discover/discover-store.ts';
import type { SavedVideo } from '../discover/requests.ts';
import type { StoreFailure } from '../expiring-list.ts';
import { type ChannelClient, PLANS_PATH } from './channel-client.ts';
import type { ChannelPlanStore } from './channel-plan-store.ts';
import type { PlanGround } from './plan-records.ts';
import { type EvidenceRow, PLANS_PER_RUN, pickPlanRequest } from './plan-request.ts';
import type { PlanAnswer } from './requests.ts';

export interface PlanServices {
  store: ChannelPlanStore;
  client: ChannelClient;
  discoverStore: Pick<DiscoverStore, 'list'>;
  fail: StoreFailure;
  ledger: Pick<Ledger, 'layWith' | 'noteStored'>;
  now?: () => number;
}

/**
 * Fills in the facts about a saved video from the store, since those from the page can't be trusted. Null when the
 * video was removed or its facts have expired.
 */
function withSaved(row: EvidenceRow, saved: readonly SavedVideo[]): EvidenceRow | null {
  if (row.source !== 'saved') return row;
  const video = saved.find(({ id }) => id === row.id);
  if (!video?.seenAt) return null;
  const { title, channelTitle, views, publishedAt, seenAt } = video;
  return { ...row, title, channelTitle, views, publishedAt, observedAt: seenAt };
}

/** Handles requests for plan ideas, one at a time. It calls the server only when there is room to store the answer. */
export function makePlanHandler({
  store,
  client,
  discoverStore,
  fail,
  ledger,
  now = Date.now,
}: PlanServices) {
  let isRunning = false;
  const reported = (operation: string) => (error: unknown) => {
    fail(operation, error);
    return null;
  };

  async function makePlans(payload: unknown): Promise<PlanAnswer> {
    const nowMs = now();
    let request = pickPlanRequest(payload, nowMs);
    if (request?.evidence.some(({ source }) => source === 'saved')) {
      const saved = await discoverStore.list().catch(reported('saved'));
      if (!saved) return failed('failed');
      const evidence = request.evidence.map((row) => withSaved(row, saved.items));
      request = pickPlanRequest({ ...request, evidence }, nowMs);
    }
    if (!request) return failed('invalid');

    const room = await store.room().catch(reported('room'));
    if (room === null) return failed('failed');
    if (room < PLANS_PER_RUN) return failed('full');

    const answer = await client.plan(request);
    if (!answer.ok) return answer;
    const added = await store.add(answer.plans, request, answer.order).catch(reported('add'));
    if (added?.ok) {
      // Lets the same request bring other ideas once the page has these.
      ledger.noteStored();
      return added;
    }
    if (added) fail('add', { code: added.reason.toUpperCase() });
    return { ok: false, reason: 'unsaved', plans: answer.plans };
  }

  ledger.layWith(PLANS_PATH, async (ground, answer, order) => {
    const plans = listOf(asRecord(answer)?.plans);
    const added = await store.add(plans, ground as PlanGround, order).catch(reported('add'));
    return added ? added.ok : null;
  });

  return async (payload: unknown): Promise<PlanAnswer> => {
    if (isRunning) return failed('unavailable');
    isRunning = true;
    try {
      return await makePlans(payload);
    } finally {
      isRunning = false;
    }
  };
}
