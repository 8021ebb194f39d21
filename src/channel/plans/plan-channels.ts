import { pushToAsker } from '#bridge/push.ts';
import type { RequestFrame } from '#bridge/request-frame.ts';
import { failed } from '#shared/answer.ts';
import { orFailure } from '../expiring-list.ts';
import { isCount } from '../fetched-fields.ts';
import { pickInsightsRequest } from './channel-client.ts';
import { makePlanHandler, type PlanServices } from './plan-handler.ts';

export function registerChannelPlans(
  { registerTrustedShortsHandle: handle }: RequestFrame,
  services: PlanServices,
): void {
  const { store, client, fail } = services;
  const planHandler = makePlanHandler(services);
  const stored = orFailure(fail);

  handle('qx:shorts:channel:insights', async (event, payload) => {
    const request = pickInsightsRequest(payload);
    if (!request) return failed('failed');
    const turn = isCount(payload?.turn) && Number.isSafeInteger(payload.turn) ? payload.turn : 0;
    const answer = await client.insights(request, (part) =>
      pushToAsker(event, 'qx:shorts:channel:part', { turn, part }),
    );
    // Once the page has shown what came, the same request is for the rest.
    if (answer.ok && answer.isCut) services.ledger.noteStored();
    return answer;
  });

  handle('qx:shorts:channel:plan', (_event, payload) => planHandler(payload));

  handle('qx:shorts:channel:plans:list', () =>
    stored(
      'list',
      store.list().then((list) => ({ ok: true as const, ...list })),
    ),
  );
  handle('qx:shorts:channel:plans:remove', (_event, payload) => stored('remove', store.remove(payload?.id)));
  handle('qx:shorts:channel:plans:note', (_event, payload) =>
    stored('note', store.note(payload?.id, payload?.note)),
  );
  handle('qx:shorts:channel:plans:made', (_event, payload) =>
    stored('made', store.made(payload?.id, payload?.on)),
  );
}
