/**
 * Sends the request for a new picture or video until the result arrives or the request is closed or kept for later. Its
 * id is stored before it is sent, and closed only when an answer proves that the server has nothing under it.
 */
import { basename } from 'node:path';
import type { Waits } from '#ai/create/until-settled.ts';
import { failed } from '#shared/answer.ts';
import type { RedrawStep, RevideoStep, SwapFailure } from '#shared/scratch/swap.ts';
import { scratchFileIn } from '../../intake/flow-files.ts';
import { FETCH_RETRIES, type Running } from '../do-step.ts';
import type { StepAnswer } from '../step-handlers.ts';

/** The server may return these reasons before it looks up the id. So they only prove something for the first attempt. */
const BEFORE_RESERVE = ['auth', 'off', 'invalid', 'blocked', 'busy'];
const UNSURE_REASONS = ['unavailable', 'canceled'];
const REASON_MAX = 24;

type Step = RedrawStep | RevideoStep;
type Refusal = Exclude<StepAnswer, { ok: true }>;

/** One press of the user's. `run` is its own copy of the record. */
export interface Press extends Pick<Running, 'run' | 'dir' | 'signal' | 'persist'> {
  /** How the press waits for a server that can't be reached. */
  waits: Waits;
  /** The id of the user who has pressed. */
  user: string | null;
  scene: number;
  /** The user's wish after cleaning, if any. */
  ask?: string;
}

export type Received = { ok: true; file: string; step: Step } | SwapFailure;

interface Verdict {
  end: 'close' | 'keep';
  reason: string;
  reserves?: boolean;
}

function verdictOn(answer: Refusal, step: Step, { run, signal }: Press): Verdict {
  const { reason, jobId, refunded, paidFetchFailed, thrown } = answer;
  const isSettled = refunded || reason === 'check' || (reason === 'upstream' && jobId !== undefined);
  const reserves = jobId !== undefined && !isSettled && reason !== 'notfound';
  const isUnknownToServer = step.sends === 1 && !step.reserved;

  if (signal.aborted) return { end: 'keep', reason: 'cancelled', reserves };
  if (reason === 'space') return { end: 'keep', reason, reserves };
  if (paidFetchFailed || thrown) return { end: 'keep', reason: 'fetch', reserves: paidFetchFailed };
  if (reason === 'notfound' && step.kind === 'image' && run.planId && isUnknownToServer)
    return { end: 'close', reason: 'expired' };
  if (isSettled) return { end: 'close', reason };
  if (BEFORE_RESERVE.includes(reason) && !jobId) return { end: isUnknownToServer ? 'close' : 'keep', reason };
  if (UNSURE_REASONS.includes(reason) || reason === 'upstream') return { end: 'keep', reason, reserves };
  return { end: isUnknownToServer && !reserves ? 'close' : 'keep', reason, reserves };
}

export async function closeStep({ persist }: Press, step: Step, reason: string): Promise<SwapFailure> {
  step.status = 'failed';
  step.reason = reason.slice(0, REASON_MAX);
  await persist();
  return failed(reason);
}

/** Counts the attempts, because each one without an answer may have reached the server. */
export const waitsFor = ({ waits }: Press, step: Step): Waits => ({
  ...waits,
  onWait(reason) {
    if (reason) step.sends = (step.sends ?? 0) + 1;
    waits.onWait(reason);
  },
});

/** A step that already has its result returns it without a request. */
export async function sendStep(press: Press, step: Step, call: () => Promise<StepAnswer>): Promise<Received> {
  const { run, dir, signal, persist, user } = press;
  const isNew = step.status === 'todo';
  if (step.status === 'done') {
    if (await scratchFileIn(dir, step.file)) return { ok: true, file: step.file!, step };
    Object.assign(step, { status: 'sent', reserved: true, file: undefined });
  }
  if (signal.aborted) return failed('cancelled');
  if (step.status === 'sent') step.sends ||= 1;
  else Object.assign(step, { status: 'sent', sentAt: Date.now(), account: user ?? undefined });

  for (let fetches = 0; ; fetches += 1) {
    step.sends = (step.sends ?? 0) + 1;
    await persist();
    const answer = await call();
    if (answer.ok) {
      const file = basename(answer.path!);
      Object.assign(step, { status: 'done', file });
      await persist();
      return { ok: true, file, step };
    }

    // What stands as sent is fetched later, and this would be ordered by that.
    if (answer.unsent && isNew && fetches === 0)
      return closeStep(press, step, signal.aborted ? 'cancelled' : answer.reason);
    const { end, reason, reserves } = verdictOn(answer, step, press);
    if (reserves) step.reserved = true;
    if (reason === 'fetch' && fetches < FETCH_RETRIES) continue;
    // The server may know a script only for the user who had it written.
    if (reason === 'expired' && (run.account ?? user) === user) run.planExpired = true;
    if (end === 'close') return closeStep(press, step, reason);
    await persist();
    return { ...failed(reason), held: true };
  }
}
