// Inbox notices about posts and connections. The same event always has the same id.
import { dayText, scheduleText } from '#channel/publish/rules/calendar-days.ts';
import { failureReasonOf, isPreUploaded, type JobReason } from '#channel/publish/rules/job-reasons.ts';
import { JOB_LABELS, REASON_LABELS } from '#channel/publish/rules/ko-jobs.ts';
import {
  hasSucceeded,
  isMaybeScheduled,
  type PublishResult,
  resultReason,
} from '#channel/publish/rules/publish-results.ts';
import type { SocialPlatform } from '#shared/limits.ts';
import { isSocialPlatform, PLATFORM_NAMES, type SocialAccount, type SocialJob } from '#shared/social.ts';
import { auth } from '#ui/account/auth-store.ts';
import { correctNotices, type InboxNotice, ownerOf, pushNotices } from '#ui/features/inbox/inbox-store.ts';

const DAY_MS = 86_400_000;
const EXPIRING_MS = 7 * DAY_MS;
const REVOKE_ID = 'connection-revoke-left:';
const SCHEDULE = { screen: 'schedule' } as const;
const CONNECTIONS = { screen: 'connections' } as const;

const iso = (time: number) => new Date(time).toISOString();
const prefixOf = (title = '') => (title.trim() ? `「${title.trim()}」 ` : '');

const placeOf = (title: string | undefined, platform: SocialPlatform) =>
  `${prefixOf(title)}${PLATFORM_NAMES[platform]}에`;

function failureText(title: string | undefined, platform: SocialPlatform, reason: JobReason): string {
  const where = placeOf(title, platform);
  if (reason === 'maybe') return `${where} ${REASON_LABELS.maybe}`;
  return reason === 'other'
    ? `${where} ${REASON_LABELS.other}`
    : `${where} 올리지 못했어요 · ${REASON_LABELS[reason]}`;
}

/** The notices are shown only while this user is signed in. */
export function pushOwnNotices(notices: readonly InboxNotice[]): void {
  const owner = ownerOf(auth.get().state?.email);
  if (notices.length > 0) pushNotices(notices.map((notice) => ({ ...notice, owner })));
}

export const jobNotices = (jobs: readonly SocialJob[], now: number) =>
  jobs.flatMap((job): InboxNotice[] => {
    const { id, status, platform, title } = job;
    // A post that was uploaded early is reported only from its publishing time on.
    const shownFrom = (status === 'done' && job.preUploaded && Date.parse(job.scheduledAt ?? '')) || 0;
    const at = Math.max(shownFrom, Date.parse(job.updatedAt ?? job.createdAt ?? ''));
    const hasEnded = status === 'failed' || (status === 'done' && !isPreUploaded(job, now));
    if (!hasEnded || Number.isNaN(at) || !isSocialPlatform(platform)) return [];
    const kind = status === 'done' ? 'upload-done' : 'upload-fail';
    const text =
      status === 'done'
        ? `${prefixOf(title)}${PLATFORM_NAMES[platform]}에 올렸어요`
        : failureText(title, platform, failureReasonOf(job));
    const read = now - at > DAY_MS || undefined;
    return [{ id: `${kind}:${id}`, kind, at: iso(at), text, read, platform, target: SCHEDULE }];
  });

export const scheduledId = (jobId: string) => `upload-scheduled:${jobId}`;
const scheduledText = (title: string | undefined, platform: SocialPlatform, at: string) =>
  `${prefixOf(title)}${scheduleText(at)} ${PLATFORM_NAMES[platform]}에 올려요`;

/** Takes back what the inbox says of posts that were withdrawn since, and corrects the time of those that were moved. */
export function correctScheduled(jobs: readonly SocialJob[]): void {
  const byNotice = new Map(jobs.map((job) => [scheduledId(job.id), job]));
  correctNotices((notice) => {
    const job = byNotice.get(notice.id);
    if (job?.status === 'canceled') return null;
    if (job?.status !== 'queued' || !job.scheduledAt) return notice;
    const isTrue = notice.text.includes(scheduleText(job.scheduledAt));
    return isTrue ? notice : { ...notice, text: scheduledText(job.title, job.platform, job.scheduledAt) };
  });
}

/** Immediate posts are reported later, through their jobs. */
export const publishNotices = (results: readonly PublishResult[], now: number) =>
  results.flatMap((result): InboxNotice[] => {
    const { job, item, payload } = result;
    const { platform, title } = payload;
    const base = { at: iso(now), platform, target: SCHEDULE };
    if (!job || !hasSucceeded(result)) {
      const id = `upload-fail:${job?.id ?? `${platform}:${item}:${now}`}`;
      const text = isMaybeScheduled(result, now)
        ? `${placeOf(title, platform)} ${JOB_LABELS.maybeScheduled}`
        : failureText(title, platform, resultReason(result));
      return [{ ...base, id, kind: 'upload-fail', text }];
    }
    if (Number.isNaN(Date.parse(job.scheduledAt ?? ''))) return [];
    const text = scheduledText(title, platform, job.scheduledAt!);
    return [{ ...base, id: scheduledId(job.id), kind: 'upload-scheduled', text }];
  });

export function expiryOf({ expiresAt }: SocialAccount, now: number): 'expired' | 'expiring' | null {
  const left = Date.parse(expiresAt ?? '') - now;
  if (left <= 0) return 'expired';
  return left < EXPIRING_MS ? 'expiring' : null;
}

export const connectionNotices = (accounts: readonly SocialAccount[], now: number) =>
  accounts.flatMap((account): InboxNotice[] => {
    const { id, platform } = account;
    const state = expiryOf(account, now);
    if (!state || !isSocialPlatform(platform)) return [];
    const end = new Date(account.expiresAt!);
    const key = `${id}:${end.toISOString().slice(0, 10)}`;
    const name = PLATFORM_NAMES[platform];
    const [kind, at, text] =
      state === 'expired'
        ? (['connection-lost', end.getTime(), `${name} 연결이 끊겼어요. 다시 연결해 주세요`] as const)
        : (['connection-expiring', now, `${name} 연결이 ${dayText(end)}에 끊겨요`] as const);
    return [{ id: `${kind}:${key}`, kind, at: iso(at), text, platform, target: CONNECTIONS }];
  });

export const revokeNotice = ({ id, platform }: SocialAccount, now: number): InboxNotice => ({
  id: REVOKE_ID + id,
  kind: 'connection-revoke-left',
  at: iso(now),
  text: `${PLATFORM_NAMES[platform]} 설정에서도 이 앱의 권한을 지워 주세요`,
  platform,
  target: CONNECTIONS,
});

/** The platforms on which the user still has to remove a permission manually. */
export const revokeReminders = (notices: readonly InboxNotice[]) =>
  new Set(notices.flatMap(({ id, platform }) => (id.startsWith(REVOKE_ID) && platform) || []));
