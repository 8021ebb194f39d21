import type { AiCreateClient } from '#ai/create/ai-create-client.ts';
import { type Patience, untilFinal } from '#kit/patience.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import type { DramaPick, ServerSteps } from './server-steps.ts';

/** Longer than the server looks at the longest sermon. */
const WHILE_LOOKING: Patience = { firstMs: 2000, longestMs: 5000, attempts: 60 };

/** Finds the stories in a sermon. When an earlier answer was lost, the server may still be looking. */
export async function pickStories(
  client: Pick<AiCreateClient, 'drama'>,
  body: ServerSteps['pick']['body'],
  patience = WHILE_LOOKING,
): Promise<OkAnswer<ServerSteps['pick']['answer']>> {
  const ask = () => client.drama({ kind: 'drama', step: 'pick', ...body });
  const isLooking = (answer: Awaited<ReturnType<typeof ask>>) => answer.ok && answer.status === 202;
  const answer = await untilFinal(ask, (told) => !isLooking(told), new AbortController().signal, patience);
  if (!answer.ok) return failed(answer.code ?? answer.reason);
  if (isLooking(answer)) return failed('busy');
  const { only, picks, direct } = answer.body ?? {};
  if (only) return { ok: true, only: { ...(only as DramaPick), ...body.only } };
  return { ok: true, picks: Array.isArray(picks) ? (picks as DramaPick[]) : [], direct: direct === true };
}
