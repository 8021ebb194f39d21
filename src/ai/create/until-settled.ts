/**
 * Repeats a request under an id that its caller has stored, until the server has settled it. An outage then only delays
 * the work.
 */
import { type Patience, untilFinal } from '#kit/patience.ts';
import { failed } from '#shared/answer.ts';
import type { AiFailure } from './ai-create-client.ts';
import { reasonForUser } from './pick-job.ts';

const UNSURE_REASONS = ['unavailable', 'auth', 'account', 'canceled', 'busy'];
/** The server refuses with these before it looks up the id, so they say nothing about an earlier request. */
export const SAYS_NOTHING = ['off', 'consent', 'notfound'];

/** How the work waits for a server that can't be reached. */
export interface Waits {
  /** Why the signed-in user can't receive what was ordered; null when he can. */
  obstacle(): 'auth' | 'account' | null;
  /** Called with what the user is told, or null when the server has answered again. */
  onWait(reason: string | null): void;
  patience?: Patience;
}

/** `account` is the user who began the work; undefined when nobody was signed in then. */
export function obstacleFor(account: string | undefined, user: string | null): 'auth' | 'account' | null {
  if (!user) return 'auth';
  return account && account !== user ? 'account' : null;
}

/** Whether it is unknown if the server is working on the job. Only sending the same id again can tell. */
export const isUnsure = ({ reason, refunded, jobId }: Omit<AiFailure, 'ok'>) =>
  UNSURE_REASONS.includes(reason) || (reason === 'upstream' && !refunded && !jobId);

interface Settling {
  /** Without it, the request is sent only once. */
  waits?: Waits;
  /** Whether the server may already hold a result for this id. */
  isRepeat?: boolean;
  signal?: AbortSignal;
}

export async function untilSettled<Answer extends { ok: true } | AiFailure>(
  { waits, isRepeat, signal = new AbortController().signal }: Settling,
  send: () => Promise<Answer>,
): Promise<Answer | AiFailure> {
  if (!waits) return send();
  let mayBeHeld = isRepeat;
  const answer = await untilFinal(
    async (): Promise<Answer | AiFailure> => {
      const obstacle = waits.obstacle();
      return obstacle ? { ...failed(obstacle), unsent: true } : send();
    },
    (told) => {
      if (told.ok || waits.obstacle()) return true;
      const saysNothing = mayBeHeld && !told.jobId && SAYS_NOTHING.includes(told.reason);
      if (!saysNothing && !isUnsure(told)) return true;
      mayBeHeld ||= !told.unsent;
      waits.onWait(reasonForUser(told));
      return false;
    },
    signal,
    waits.patience,
  );
  waits.onWait(null);
  return answer;
}
