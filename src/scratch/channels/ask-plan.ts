/** Asks the server for a script, for question cards before it, or for other versions of a finished video. */
import type { AiCreateClient } from '#ai/create/ai-create-client.ts';
import { reasonForUser, reasonOrLate } from '#ai/create/pick-job.ts';
import { failed } from '#shared/answer.ts';
import { isChurch } from '#shared/edition.ts';
import { asRecord } from '#shared/record.ts';
import type { PlanAnswer } from './requests.ts';
import type { FlowServices } from './services.ts';

const LISTS = { ask: { field: 'questions', max: 3 }, feels: { field: 'feels', max: 4 } } as const;

/** The server keeps a result until it could be read and the page has it. Only the page stores it. */
async function written<Result>(
  client: AiCreateClient,
  ledger: FlowServices['ledger'],
  { onlyOpen, ...request }: Record<string, unknown>,
  field: 'plan' | 'questions' | 'feels',
  read: (value: unknown) => Result | null,
) {
  const job = await client.create({ kind: 'scratch', ...request }, { onlyOpen: onlyOpen === true });
  // The page fetches scripts by itself.
  const reasonOf = field === 'plan' ? reasonOrLate : reasonForUser;
  if (!job.ok) return { ...failed(reasonOf(job)), refunded: job.refunded };
  // The answer to a repeated request contains only the address of the result.
  const result = job.status === 'done' ? read(job[field] ?? (await client.fetchJson(job.url))) : null;
  if (!result) return { ...failed('retry'), refunded: undefined };
  await ledger.onceReceived(job.jobId, () => client.ack(job.jobId));
  return { ok: true as const, result, requestId: job.requestId };
}

export async function askPlan(
  payload: unknown,
  { client, ledger, log }: Pick<FlowServices, 'client' | 'ledger' | 'log'>,
): Promise<PlanAnswer> {
  if (!client) return failed('off');
  const { ask, feels, onlyOpen, ...scratch } = asRecord(payload) ?? {};
  const takes = asRecord(feels);

  if (ask === true || takes) {
    if (isChurch()) return failed('off');
    const option = ask === true ? 'ask' : 'feels';
    const { field, max } = LISTS[option];
    const request = {
      option,
      scratch,
      scratchPlanId: takes?.planId,
      feelsBase: takes?.base,
      feelIds: takes?.ids,
      onlyOpen,
    };
    const answer = await written(client, ledger, request, field, (list) =>
      Array.isArray(list) ? list : null,
    );
    log(`scratch-${option}`, answer.ok ? `ok ${answer.result.length}` : 'none');
    return answer.ok ? { ok: true, [field]: answer.result.slice(0, max) } : failed(answer.reason);
  }

  const answer = await written(client, ledger, { option: 'plan', scratch, onlyOpen }, 'plan', (value) => {
    const plan = asRecord(value);
    return Array.isArray(plan?.scenes) ? { plan, count: plan.scenes.length } : null;
  });
  log(
    'scratch-plan',
    answer.ok ? `ok scenes ${answer.result.count}` : `${answer.reason}${answer.refunded ? ' refunded' : ''}`,
  );
  return answer.ok ? { ok: true, plan: answer.result.plan, planId: answer.requestId } : answer;
}
