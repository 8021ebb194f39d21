// The way to the core for the thumbnail screens, which exist only where the church bridge does.
import type { FailedAnswer } from '#shared/answer.ts';

export const church = () => qxDesktop!.church!;

/** A call that broke on its way is a failure like any other. */
export const answered = <Answer>(call: Promise<Answer>): Promise<Answer | FailedAnswer> =>
  call.catch(() => ({ ok: false }));
