import type { FailedAnswer } from '#shared/answer.ts';
import { auth } from './auth-store.ts';
import { REFUSALS } from './ko-sign-in.ts';
import { answerRefusal } from './sheets.ts';

/** Runs a call that needs an account. Asks the user to sign in or to agree first, if needed. Never throws. */
export async function signedCall<Answer extends { ok: true } | FailedAnswer>(
  call: () => Promise<Answer>,
): Promise<Answer | FailedAnswer> {
  if (!auth.get().state?.signedIn) await answerRefusal('auth');
  if (!auth.get().state?.signedIn) return { ok: false, reason: 'auth' };
  const attempt = () => call().catch((): FailedAnswer => ({ ok: false }));
  const answer = await attempt();
  if (answer.ok || (answer.reason !== 'terms' && answer.reason !== 'auth')) return answer;
  return (await answerRefusal(answer.reason)).next === 'retry' ? attempt() : answer;
}

/**
 * Returns the message for a failed call: the screen's own for that reason, or else the account's, or else the screen's
 * `failed`.
 */
export const failureText = (
  texts: Readonly<Record<string, string> & { failed: string }>,
  reason = 'failed',
) => texts[reason] ?? REFUSALS[reason] ?? texts.failed;
