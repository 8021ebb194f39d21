import type { AiFailure } from '#ai/create/ai-create-client.ts';
import { LIMIT_WORDS } from '#ai/create/pick-job.ts';
import { isUnsure, SAYS_NOTHING, untilSettled } from '#ai/create/until-settled.ts';
import { orStopped } from '#scratch/run/materials/or-stopped.ts';
import { failed } from '#shared/answer.ts';
import { text } from '#shared/project/checks/fields.ts';
import type { StepBody } from '../server-steps.ts';
import {
  type DramaClient,
  type EpisodeServices,
  type EpisodeWork,
  Stop,
  stopReasonOf,
} from './episode-work.ts';

/** With these and a word, it has ended the request without a result. A gateway in front of it says no word. */
const SETTLED = [400, 422, 502];
/** With these, it refuses the user or knows no dramas at present. All other parts would be refused, too. */
const REFUSES_ALL = [402, 403, 404];

export const wordOf = (value: unknown) => text(1)(value) ?? undefined;

export function clientOf({ client }: Pick<EpisodeServices, 'client'>): DramaClient {
  const found = client();
  if (!found) throw new Stop('off');
  return found;
}

/** Throws a `Stop` if the answer leaves open what has become of the request. */
export function stopIfOpen(
  { signal }: Pick<EpisodeWork, 'signal'>,
  answer: AiFailure,
  nextId?: string,
): void {
  const { reason, jobId } = answer;
  if (signal.aborted) throw new Stop('canceled', nextId);
  const saysNothing = !jobId && SAYS_NOTHING.includes(reason);
  if (saysNothing || ['auth', 'account', 'off', 'space', ...LIMIT_WORDS].includes(reason))
    throw new Stop(reason, nextId);
  if (isUnsure(answer)) throw new Stop('unavailable', nextId);
}

/** Whether the server may have carried out a request that it answered in this way, or not at all. */
const mayHaveDone = (status: number, code: string) =>
  status === 0 ? code !== 'unsent' : status >= 500 && !['off', 'busy'].includes(code);

type Answer = { ok: true; body: Record<string, unknown> } | AiFailure;

interface Sending {
  /** Whether the server may hold the result of an earlier request. */
  isRepeat: boolean;
  /** Stores whether the server may hold a result now. What it has certainly not carried out is "todo" again. */
  note(status: 'todo' | 'sent'): Promise<unknown>;
}

/** Sends a request until the server has given a final answer. Throws a `Stop` when it remains open. */
export async function ask(work: EpisodeWork, body: StepBody, { isRepeat, note }: Sending): Promise<Answer> {
  const { signal, waits } = work;
  let mayBeHeld = isRepeat;

  async function send(): Promise<Answer> {
    // A stop during the pause between two tries. Nothing is sent any more, so this says nothing about the request.
    if (signal.aborted) return failed('canceled');
    const client = clientOf(work);
    if (!mayBeHeld) await note('sent');
    const answer = await orStopped(
      signal,
      () => client.drama({ kind: 'drama', ...body }),
      failed('canceled') as Awaited<ReturnType<DramaClient['drama']>>,
    );
    if (!answer.ok) {
      const { reason, status = 0, code = reason } = answer;
      // For a drama, the server's reason is in `code`. Its HTTP status alone would make "daily" look like "busy".
      if (LIMIT_WORDS.includes(code)) return failed(code);
      const isRefused = status >= 400 && status < 500 && !mayBeHeld && !['auth', 'busy'].includes(reason);
      if (isRefused && REFUSES_ALL.includes(status)) throw new Stop(code);
      const isSettled = answer.refunded || (SETTLED.includes(status) && answer.code);
      if (isSettled || isRefused) return { ...failed(code), refunded: true };
      mayBeHeld ||= mayHaveDone(status, code);
      if (mayBeHeld) return failed(reason);
      await note('todo');
      return { ...failed(reason), unsent: true };
    }
    mayBeHeld = true;
    // Status 202 starts a clip's job. For every other step, it means that the server is still working on this id.
    const isBusy = answer.status === 202 && body.step !== 'clip';
    return isBusy ? failed('busy') : { ok: true, body: answer.body ?? {} };
  }

  const answer = await untilSettled({ waits, isRepeat, signal }, send).catch((error) => {
    throw mayBeHeld ? error : new Stop(stopReasonOf(error), body.requestId);
  });
  if (answer.ok || answer.refunded) return answer;
  const nextId = LIMIT_WORDS.includes(answer.reason) ? work.makeId() : body.requestId;
  // A refusal doesn't tell what has become of an earlier request with the same id.
  stopIfOpen(work, answer, mayBeHeld ? undefined : nextId);
  return answer;
}

type JobResult = Awaited<ReturnType<DramaClient['poll']>>;

/** Waits for the result of a job. Nothing is ordered by that. Throws a `Stop` when the job remains open. */
export async function jobResult(work: EpisodeWork, jobId: string) {
  const { signal, waits } = work;
  const client = clientOf(work);
  const answer = await untilSettled({ waits, isRepeat: true, signal }, async (): Promise<JobResult> => {
    const job = await orStopped(
      signal,
      () => client.poll(jobId, { onOutage: () => waits.onWait('unavailable') }),
      failed('canceled'),
      () => client.cancel(jobId),
    );
    // Any other refusal of the question says nothing about the job.
    return !job.ok && job.reason === 'notfound' ? { jobId, ...job } : job;
  });
  if (!answer.ok && !answer.refunded) stopIfOpen(work, answer);
  return answer;
}
