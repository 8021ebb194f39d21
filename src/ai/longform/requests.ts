import type { HeldLongform } from '#editing/longform/long-cut.ts';
import type { LongformTarget } from '#editing/longform/plan.ts';
import type { TimedLine } from '#editing/script/caption-lines.ts';
import type { OkAnswer } from '#shared/answer.ts';

export interface LongformRequest {
  sentences: TimedLine[];
  target: LongformTarget;
  language: string;
  /** What the shortened video must contain, in the user's words. */
  mustInclude?: string;
  writeLanguage?: string;
}

/**
 * `plan` is the server's unchecked answer, which the page cleans. The reasons are: invalid, unavailable, auth, failed,
 * cancelled.
 */
export type LongformAnswer = OkAnswer<{ plan: Record<string, unknown> }>;

export interface LongformRequests {
  'qx:shorts:longform:supported': () => boolean;
  /** `held` is what the project needs to make the long cut from a plan that comes later, without another press. */
  'qx:shorts:longform:plan': (
    payload: LongformRequest & { projectId?: string; held?: Omit<HeldLongform, 'plan'> },
  ) => LongformAnswer;
  'qx:shorts:longform:cancel': (payload: { projectId: string }) => void;
}
