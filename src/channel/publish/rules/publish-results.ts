/** The result of each upload of a video to an account. */
import type { SocialPlatform } from '#shared/limits.ts';
import type { PublishAnswer, PublishRequest, SocialJob } from '#shared/social.ts';
import type { LedgerView } from '../requests.ts';
import { isAhead } from './calendar-days.ts';
import {
  allowsRepeat,
  canTakeBack,
  failureReasonOf,
  type JobReason,
  jobLabel,
  jobRetryState,
  refusalReasonOf,
} from './job-reasons.ts';
import { JOB_LABELS, REASON_LABELS, REPEAT_REFUSALS } from './ko-jobs.ts';

const FOLLOWED_FIELDS = ['status', 'resultUrl', 'errorCode', 'nextRunAt', 'scheduledAt'] as const;

export interface PublishResult {
  /** The video's position on the page. */
  item: number;
  payload: PublishRequest;
  job: SocialJob | null;
  /** Why repeating the upload was refused for good. */
  refused?: string;
  /** The HTTP status with which the server refused the upload. */
  status?: number;
  /** Nothing was sent, because the server's features are unknown. */
  serverUnknown?: boolean;
  /** The video may have been published, although no job confirms it. */
  uncertain?: boolean;
  /** The user took the upload over. */
  byHand?: boolean;
}

/**
 * The result of an upload. `job` is the failed job that was repeated. It must be kept, or the next repeat would create
 * a new post.
 */
export function publishResultOf(
  { item, payload, job = null }: Pick<PublishResult, 'item' | 'payload'> & { job?: SocialJob | null },
  answer: PublishAnswer,
): PublishResult {
  if (answer.ok) return { item, payload, job: answer.job, serverUnknown: false };
  const { reason, code, uncertain, status } = answer;
  const isFinal = reason === 'file' || reason === 'account';
  const refused = reason === 'not-retryable' ? (code ?? 'other') : isFinal ? reason : undefined;
  const mayBePosted = uncertain || refused === 'maybe_posted' || refused === 'not_failed';
  const serverUnknown = reason === 'server-unknown';
  return { item, payload, job, refused, status, serverUnknown, uncertain: mayBePosted };
}

export const hasSucceeded = ({ job }: PublishResult) =>
  job !== null && job.status !== 'failed' && job.status !== 'canceled';

export function resultReason({ job, uncertain, status }: PublishResult): JobReason {
  if (uncertain) return 'maybe';
  return job ? failureReasonOf(job) : refusalReasonOf({ status });
}

/** Whether the answer to a post for later was lost. It can be in the calendar, but not on the platform yet. */
export const isMaybeScheduled = (result: PublishResult, now: number) =>
  !result.job && resultReason(result) === 'maybe' && isAhead(result.payload.scheduledAt, now);

export const mayRepeat = (result: PublishResult) =>
  (!result.job || result.job.status === 'failed') &&
  !result.refused &&
  !result.byHand &&
  allowsRepeat(resultReason(result));

export const mayUploadByHand = (result: PublishResult, now: number) =>
  hasSucceeded(result) ? canTakeBack(result.job!, now) : resultReason(result) !== 'maybe';

export function resultLabel(result: PublishResult, now: number): string {
  const { job, refused, payload, byHand } = result;
  if (job && hasSucceeded(result)) {
    const isOnlyMe =
      job.status === 'done' && !job.resultUrl && payload.options?.tiktokPrivacy === 'SELF_ONLY';
    return isOnlyMe ? JOB_LABELS.onlyMe : jobLabel(job, now);
  }
  if (byHand) return JOB_LABELS.direct;
  if (job?.status === 'canceled') return JOB_LABELS.canceled;
  if (isMaybeScheduled(result, now)) return JOB_LABELS.maybeScheduled;
  return REPEAT_REFUSALS[refused ?? ''] ?? REASON_LABELS[resultReason(result)];
}

/** Results grouped by platform, in the order in which platforms first appear. */
export function platformResults(results: readonly PublishResult[]) {
  const platforms = new Set<SocialPlatform>(results.map(({ payload }) => payload.platform));
  return [...platforms].map((platform) => {
    const own = results.filter(({ payload }) => payload.platform === platform);
    const others = own.filter((result) => !hasSucceeded(result) && !result.byHand);
    const unsure = others.filter((result) => resultReason(result) === 'maybe').length;
    const parts = [
      `${own.filter(hasSucceeded).length}편`,
      others.length > unsure && `못 올림 ${others.length - unsure}`,
      unsure > 0 && `확인 필요 ${unsure}`,
    ];
    return { platform, results: own, label: parts.filter(Boolean).join(' · ') };
  });
}

/** Updates a result with what happened to its failed job elsewhere, so that repeating isn't offered twice. */
export function withLedger(result: PublishResult, ledger: LedgerView, now: number): PublishResult {
  if (!result.job || hasSucceeded(result)) return result;
  const { retried, byHand } = jobRetryState(result.job, ledger, now);
  return retried ? { ...result, uncertain: true } : byHand ? { ...result, byHand } : result;
}

/** Updates results with the server's jobs. Returns the same list when nothing has changed. */
export function mergeJobs(results: readonly PublishResult[], jobs: readonly SocialJob[]) {
  const merged = results.map((result): PublishResult => {
    const { job: old } = result;
    const job = jobs.find(({ id }) => id === old?.id);
    if (!old || !job) return result;
    const isSame = FOLLOWED_FIELDS.every((field) => job[field] === old[field]);
    return isSame && !job.maybePosted === !old.maybePosted ? result : { ...result, job };
  });
  return merged.some((result, place) => result !== results[place]) ? merged : results;
}
