import type { RequestFrame } from '#bridge/request-frame.ts';
import type { Ledger } from '#server/orders/ledger.ts';
import { isValidId } from '#shared/ids.ts';
import { asRecord } from '#shared/record.ts';
import type { HeldStore } from '#shell/stores/held-results.ts';
import type { JobBoard } from '#shell/stores/job-board.ts';
import { type LongformClient, PLAN_PATH, planIn } from './longform-client.ts';

interface LongformServices {
  client: LongformClient;
  ledger: Pick<Ledger, 'layWith'>;
  held: Pick<HeldStore, 'put' | 'peek'>;
  /** Whether the user hasn't deleted this project. */
  isProject(id: string): Promise<boolean>;
  jobBoard: Pick<JobBoard, 'track'>;
  /** Called when a plan has arrived. */
  onPlan(): void;
}

export function registerLongformChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  { client, ledger, held, isProject, jobBoard, onPlan }: LongformServices,
): void {
  handle('qx:shorts:longform:supported', () => client.supported());
  handle('qx:shorts:longform:plan', async (_event, payload) => {
    const projectId = isValidId(payload?.projectId) ? payload.projectId : undefined;
    const place = projectId && payload?.held ? { projectId, held: payload.held } : undefined;
    const answer = await jobBoard.track({ kind: 'longform', projectId }, () =>
      client.plan(payload, { tag: projectId, place }),
    );
    if (answer.ok) onPlan();
    return answer;
  });
  handle('qx:shorts:longform:cancel', (_event, payload) => {
    if (isValidId(payload?.projectId)) client.cancel(payload.projectId);
  });

  ledger.layWith(PLAN_PATH, async (place, answer, order) => {
    const { projectId, held: wish } = asRecord(place) ?? {};
    const plan = planIn(answer);
    if (!isValidId(projectId) || !plan) return false;
    if ((await held.peek(projectId)).includes('longform')) return null;
    if (!(await isProject(projectId))) return false;
    const value = { ...asRecord(wish), plan, orders: [order] };
    // The page looks for what is held when a job has ended.
    const { ok } = await jobBoard.track({ kind: 'longform', projectId }, () =>
      held.put({ projectId, kind: 'longform', value }),
    );
    if (ok) onPlan();
    return ok;
  });
}
