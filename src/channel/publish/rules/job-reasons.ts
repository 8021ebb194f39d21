/** Explains to the user what a job's state and error code mean. */
import type { SocialPlatform } from '#shared/limits.ts';
import { maybePostedJob, type SocialJob } from '#shared/social.ts';
import type { LedgerView } from '../requests.ts';
import { isAhead, scheduleText } from './calendar-days.ts';
import { JOB_LABELS, REASON_LABELS } from './ko-jobs.ts';

export type JobReason = keyof typeof REASON_LABELS;
export type JobTone = 'plain' | 'fail' | 'done' | 'wait' | 'busy';

/** Error codes with their reasons. The first match counts. */
const REASONS: readonly [RegExp, JobReason][] = [
  [/^yt_partial(:|$)/, 'network'],
  [/^(auth|token|refresh|revoked|no_account|\w+_auth|\w+_token)(:|$)/, 'reconnect'],
  [/^quota(:|$)/, 'quota'],
  [/^forbidden(:|$)/, 'forbidden'],
  [/^upload:too_large(:|$)/, 'too-big'],
  [/^tt_failed:(file_format|duration|frame_rate|picture_size)_check_failed/, 'format'],
  [/^tt_failed:video_pull_failed/, 'fetch'],
  [
    /^tt_failed:auth_removed|^tt_(init|creator):[^:]*:(access_token_invalid|scope_not_authorized)/,
    'reconnect',
  ],
  [/^tt_(failed|init:[^:]*|creator:[^:]*):spam_risk_too_many/, 'daily-user'],
  [/^tt_(failed|init:[^:]*|creator:[^:]*):(spam_risk|unaudited_client)/, 'forbidden'],
  [/^yt_init:[^:]*:uploadLimitExceeded/, 'daily-user'],
  [/^yt_init:[^:]*:invalid(Title|Description|Tags)/, 'text'],
  [/^yt_pending$/, 'hold'],
  [/^fb_pending$/, 'hold-meta'],
  [/^bsky_limit(:|$)/, 'daily-user'],
  [/^bsky_email(:|$)/, 'email'],
  [/^bsky_service(:|$)/, 'network'],
  [/^(yt_media|fb_fetch|bsky_media)(:|$)/, 'fetch'],
  [/^(ig_container|th_container|bsky_job)(:|$)/, 'processing'],
  [/^ig_account(:|$)/, 'business'],
  [/^fb_account(:|$)/, 'page'],
  [/^[^:]*[:_]net(:|$)/, 'network'],
];
/** Reasons after which repeating is useless or dangerous: it would fail again, or publish the video twice. */
const NO_REPEAT: readonly JobReason[] = ['maybe', 'too-big', 'format', 'text', 'hold', 'hold-meta'];

const listedReason = (code: string) => REASONS.find(([form]) => form.test(code))?.[1] ?? 'other';

export function jobReasonOf(errorCode: SocialJob['errorCode']): JobReason | null {
  if (!errorCode || errorCode === 'canceled') return null;
  return maybePostedJob({ errorCode }) ? 'maybe' : listedReason(errorCode);
}

export const failureReasonOf = (job: SocialJob): JobReason =>
  maybePostedJob(job) ? 'maybe' : (jobReasonOf(job.errorCode) ?? 'other');

/** Why a post wasn't taken that has no job. `status` is the HTTP status of the server's answer, if there was one. */
export const refusalReasonOf = ({ status }: { status?: number }): JobReason =>
  status ? 'refused' : 'unsent';

export const allowsRepeat = (reason: JobReason) => !NO_REPEAT.includes(reason);

export const isPreUploaded = (job: SocialJob, now: number) =>
  job.status === 'done' && job.preUploaded === true && isAhead(job.scheduledAt, now);

/** Whether a post can still be cancelled. One that is almost due would be sent before the user confirms. */
export function canTakeBack(job: SocialJob, now: number): boolean {
  const reason = jobReasonOf(job.errorCode);
  if (job.status !== 'queued' || reason === 'maybe' || maybePostedJob(job)) return false;
  return reason !== null || isAhead(job.scheduledAt, now);
}

function jobBadge(job: SocialJob, now: number): { reason: JobReason; label: string } | null {
  if (job.status === 'failed')
    return { reason: failureReasonOf(job), label: REASON_LABELS[failureReasonOf(job)] };
  const reason = job.status === 'queued' ? jobReasonOf(job.errorCode) : null;
  if (reason !== 'quota') return reason && { reason, label: JOB_LABELS.retrying };
  // The post is scheduled for later anyway, so the quota doesn't matter yet.
  if (isAhead(job.scheduledAt, now)) return null;
  const next = isAhead(job.nextRunAt, now) && scheduleText(job.nextRunAt!);
  return { reason, label: [JOB_LABELS.quota, next].filter(Boolean).join(' · ') };
}

export function jobLabel(job: SocialJob, now: number): string {
  const badge = jobBadge(job, now);
  if (badge) return badge.label;
  const planned = isAhead(job.scheduledAt, now) && JOB_LABELS.scheduled(scheduleText(job.scheduledAt!));
  if (isPreUploaded(job, now)) return `${JOB_LABELS.preUploaded} · ${planned}`;
  return (job.status === 'queued' && planned) || JOB_LABELS[job.status];
}

export function jobTone(
  { job, uncertain }: { job: SocialJob | null; uncertain?: boolean },
  now: number,
): JobTone {
  if (!job || job.status === 'failed') return uncertain || (job && maybePostedJob(job)) ? 'plain' : 'fail';
  if (job.status === 'done') return isPreUploaded(job, now) ? 'wait' : 'done';
  if (job.status !== 'queued') return job.status === 'canceled' ? 'plain' : 'busy';
  return isAhead(job.scheduledAt, now) || jobReasonOf(job.errorCode) === 'quota' ? 'wait' : 'busy';
}

/** What the calendar offers for a failed job. */
export function jobRetryState(job: SocialJob, { entries, unsure }: LedgerView, now: number) {
  const entry = entries.find(({ jobId }) => jobId === job.id) ?? null;
  const hasFailed = job.status === 'failed';
  const isRepeated = hasFailed && entries.some(({ repeats }) => repeats.includes(job.id));
  const retried = isRepeated ? 'ok' : hasFailed && unsure.includes(job.id) ? 'unsure' : null;
  const reason = failureReasonOf(job);
  const isUsable = entry?.fileOk === true && !retried && reason !== 'maybe';
  return {
    entry,
    retried,
    byHand: entry?.byHand === true,
    retry: isUsable && hasFailed && !entry.byHand && allowsRepeat(reason),
    direct: isUsable && (hasFailed || canTakeBack(job, now)),
  } as const;
}

/**
 * The platforms whose last job failed because of the connection, and that haven't been connected again since.
 * `dismissed` contains times in milliseconds.
 */
export function platformsToReconnect(jobs: readonly SocialJob[], dismissed: Partial<Record<string, number>>) {
  const timeOf = (job: SocialJob) => Date.parse(job.updatedAt ?? job.createdAt ?? '') || 0;
  const ended = jobs.filter(({ status }) => status === 'done' || status === 'failed');
  const latest = new Map(ended.sort((a, b) => timeOf(a) - timeOf(b)).map((job) => [job.platform, job]));
  const isLost = (job: SocialJob) =>
    job.status === 'failed' &&
    failureReasonOf(job) === 'reconnect' &&
    (dismissed[job.platform] ?? -1) < timeOf(job);
  return new Set<SocialPlatform>([...latest.values()].filter(isLost).map(({ platform }) => platform));
}
