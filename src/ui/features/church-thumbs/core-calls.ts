// Calls from the thumbnail screens to the core. These screens exist only where the church bridge does.
import type { FailedAnswer } from '#shared/answer.ts';

export const church = () => qxDesktop!.church!;

/** Turns a rejected call into an ordinary failure. */
export const answered = <Answer>(call: Promise<Answer>): Promise<Answer | FailedAnswer> =>
  call.catch(() => ({ ok: false }));
