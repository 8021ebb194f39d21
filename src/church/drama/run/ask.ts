import { failed } from '#shared/answer.ts';
import type { StepBody } from '../server-steps.ts';
import { type DramaClient, type EpisodeServices, Stop } from './episode-work.ts';

const BUSY_RETRIES = 20;
const BUSY_WAIT_MS = 3000;
const UNSURE_RETRIES = 2;
const UNSURE_WAIT_MS = 1500;
/** With these reasons, the server closes a request id without doing the work. */
const STOP_REASONS = ['daily', 'limit', 'budget'];
/** With these reasons, it is unknown whether the server received the request. */
export const UNSURE_REASONS = ['unavailable', 'auth'];

export function clientOf({ client }: Pick<EpisodeServices, 'client'>): DramaClient {
  const found = client();
  if (!found) throw new Stop('off');
  return found;
}

/** Sends a request repeatedly until the server has given a final answer. Throws a `Stop` when it remains open. */
export async function ask(services: Pick<EpisodeServices, 'client' | 'wait'>, body: StepBody) {
  for (let busy = 0, unsure = 0; ; ) {
    const answer = await clientOf(services).drama({ kind: 'drama', ...body });
    // Status 202 starts a clip's job. For every other step, it means that the server is still working on this id.
    if (answer.ok && (answer.status !== 202 || body.step === 'clip'))
      return { ok: true as const, body: answer.body ?? {} };
    const reason = answer.ok ? 'busy' : answer.reason;
    // For a drama, the server's reason is in `code`. Its HTTP status alone would make "daily" look like "busy".
    const word = answer.code ?? reason;
    const status = answer.status ?? 0;
    if (STOP_REASONS.includes(word)) throw new Stop(word, body.requestId);
    if (reason === 'busy') {
      if (busy++ === BUSY_RETRIES) throw new Stop('unavailable');
      await services.wait(BUSY_WAIT_MS);
    } else if (
      UNSURE_REASONS.includes(reason) ||
      (reason === 'upstream' && status >= 500 && status !== 502)
    ) {
      if (unsure++ === UNSURE_RETRIES) throw new Stop(reason === 'auth' ? 'auth' : 'unavailable');
      await services.wait(UNSURE_WAIT_MS);
    } else if (reason === 'off') throw new Stop('off');
    else return failed(word);
  }
}
