import { failed } from '#shared/answer.ts';
import type { StepBody } from '../server-steps.ts';
import { type DramaClient, type EpisodeServices, Stop } from './episode-work.ts';

const BUSY_RETRIES = 20;
const BUSY_WAIT_MS = 3000;
const UNSURE_RETRIES = 2;
const UNSURE_WAIT_MS = 1500;
/** With these the server closes a request id without doing its work. */
const STOP_REASONS = ['daily', 'limit', 'budget'];
/** After these nobody knows whether the server took the request. */
export const UNSURE_REASONS = ['unavailable', 'auth'];

export function clientOf({ client }: Pick<EpisodeServices, 'client'>): DramaClient {
  const found = client();
  if (!found) throw new Stop('off');
  return found;
}

/** Sends one body, again and again, until the server has settled it. What leaves it open is a `Stop`. */
export async function ask(services: Pick<EpisodeServices, 'client' | 'wait'>, body: StepBody) {
  for (let busy = 0, unsure = 0; ; ) {
    const answer = await clientOf(services).drama({ kind: 'drama', ...body });
    // 202 begins a clip's job; of any other step it says that the server still works on this id.
    if (answer.ok && (answer.status !== 202 || body.step === 'clip'))
      return { ok: true as const, body: answer.body ?? {} };
    const reason = answer.ok ? 'busy' : answer.reason;
    // The client knows the drama's own refusals only as `code`: by its status, "daily" would pass for "busy".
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
