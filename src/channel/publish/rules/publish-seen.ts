/** Where a file was already published, according to the core's record and the server's jobs. */
import type { SeenMark } from '#exports/library/requests.ts';
import { SOCIAL_PLATFORM_KEYS, type SocialPlatform } from '#shared/limits.ts';
import { maybePostedJob, PLATFORM_NAMES, type SocialAccount, type SocialJob } from '#shared/social.ts';
import { dayText, isAhead, jobTime, scheduleText } from './calendar-days.ts';
import { failureReasonOf, isPreUploaded } from './job-reasons.ts';
import { JOB_LABELS, POST_STATUS } from './ko-jobs.ts';

interface PostRecord {
  kind: 'posted' | 'scheduled' | 'failed' | 'unknown';
  at: string | null;
}

export interface PostStatus {
  kind: PostRecord['kind'] | 'loading' | 'part' | 'none';
  bucket: 'posted' | 'scheduled' | 'check' | 'none' | null;
  text: string;
}

interface PostTable {
  loaded: boolean;
  /** The core's record can't be read. */
  broken: boolean;
  jobs: readonly SocialJob[];
}

/**
 * The order of results when a file was sent to one platform several times. The strongest reason against another upload
 * comes first.
 */
const WEIGHT = ['posted', 'scheduled', 'unknown', 'failed'];

/** The records that count as published. Jobs that certainly failed are left out, unless the user took them over. */
export const countedMarks = (marks: readonly SeenMark[], jobs: readonly SocialJob[]) =>
  marks.filter(({ jobId, byHand }) => {
    const job = jobs.find(({ id }) => id === jobId);
    const isSurelyFailed =
      job?.status === 'failed' && job.maybePosted === false && failureReasonOf(job) !== 'maybe';
    return byHand || (!isSurelyFailed && job?.status !== 'canceled');
  });

/**
 * Whether a record belongs to an account. A reconnected account may have a new id, so records of missing accounts count
 * for all of their platform.
 */
export const isMarkOf = (
  mark: Pick<SeenMark, 'platform' | 'accountId'>,
  { id, platform }: Pick<SocialAccount, 'id' | 'platform'>,
  connected: readonly Pick<SocialAccount, 'id'>[],
) =>
  mark.platform === platform &&
  (mark.accountId === id || !connected.some((other) => other.id === mark.accountId));

/** The posts among these that wait for their time. */
export const scheduledPosts = (marks: readonly SeenMark[], jobs: readonly SocialJob[], now: number) =>
  jobs.filter(
    (job) =>
      marks.some(({ jobId }) => jobId === job.id) &&
      (isPreUploaded(job, now) || (job.status === 'queued' && isAhead(job.scheduledAt, now))),
  );

/** The day on which a video goes out, or went out. */
export function dayOfPost({ jobId, at }: SeenMark, jobs: readonly SocialJob[]): string {
  const job = jobs.find(({ id }) => id === jobId);
  return dayText(new Date((job && jobTime(job)) || at));
}

/** Null for a cancelled job. */
function postRecordOf(mark: SeenMark, jobs: readonly SocialJob[], now: number): PostRecord | null {
  const job = mark.state === 'ok' ? jobs.find(({ id }) => id === mark.jobId) : undefined;
  if (!job || mark.byHand) return { kind: 'unknown', at: mark.at };
  if (job.status === 'canceled') return null;
  const at = job.updatedAt ?? mark.at;
  if (job.status === 'failed') return { kind: maybePostedJob(job) ? 'unknown' : 'failed', at };
  if (job.status === 'done' && !isPreUploaded(job, now)) return { kind: 'posted', at };
  return { kind: 'scheduled', at: job.scheduledAt ?? null };
}

/** One record for each platform, the earliest first. */
export function postRecordsOf(marks: readonly SeenMark[], jobs: readonly SocialJob[], now: number) {
  const timeOf = ({ at }: PostRecord) => Date.parse(at ?? '') || 0;
  const byTime = (one: PostRecord, other: PostRecord) => timeOf(one) - timeOf(other);
  return SOCIAL_PLATFORM_KEYS.flatMap((platform) => {
    const records = marks.flatMap(
      (mark) => (mark.platform === platform && postRecordOf(mark, jobs, now)) || [],
    );
    const [record] = records.sort(
      (one, other) => WEIGHT.indexOf(one.kind) - WEIGHT.indexOf(other.kind) || byTime(one, other),
    );
    return record ? { platform, ...record } : [];
  }).sort(byTime);
}

export function rowPostStatus(
  marks: readonly SeenMark[],
  { loaded, broken, jobs }: PostTable,
  filter: SocialPlatform | 'all',
  now: number,
): PostStatus {
  const unknown: PostStatus = { kind: 'unknown', bucket: 'check', text: POST_STATUS.unknown };
  if (!loaded) return { kind: 'loading', bucket: null, text: POST_STATUS.loading };
  if (broken) return unknown;
  const records = postRecordsOf(marks, jobs, now).filter(
    ({ platform }) => filter === 'all' || platform === filter,
  );
  if (records.length === 0) return { kind: 'none', bucket: 'none', text: POST_STATUS.none };
  const those = (wanted: PostRecord['kind']) => records.filter(({ kind }) => kind === wanted);
  const [posted, [failed], [scheduled]] = [those('posted'), those('failed'), those('scheduled')];
  if (posted.length === records.length) {
    const name = PLATFORM_NAMES[posted[0]!.platform];
    const text = posted.length > 1 ? POST_STATUS.many(posted.length) : POST_STATUS.posted(name);
    return { kind: 'posted', bucket: 'posted', text };
  }
  if (posted.length > 0)
    return { kind: 'part', bucket: 'check', text: POST_STATUS.part(records.length, posted.length) };
  if (failed)
    return { kind: 'failed', bucket: 'check', text: POST_STATUS.failed(PLATFORM_NAMES[failed.platform]) };
  if (!scheduled) return unknown;
  const unsure = those('unknown').length;
  const when = isAhead(scheduled.at, now)
    ? JOB_LABELS.scheduled(scheduleText(scheduled.at!))
    : POST_STATUS.going;
  if (unsure === 0) return { kind: 'scheduled', bucket: 'scheduled', text: when };
  return { kind: 'scheduled', bucket: 'check', text: `${when} · ${POST_STATUS.unsure(unsure)}` };
}
