// Inbox notices about posts and connections. The same event always has the same id.

import type { LedgerView } from '#channel/publish/requests.ts';
import { dayText, scheduleText } from '#channel/publish/rules/calendar-days.ts';
import {
  failureReasonOf,
  isPreUploaded,
  type JobReason,
  jobRetryState,
} from '#channel/publish/rules/job-reasons.ts';
import { JOB_LABELS, REASON_LABELS } from '#channel/publish/rules/ko-jobs.ts';
import {
  hasSucceeded,
  isMaybeScheduled,
  type PublishResult,
  resultReason,
} from '#channel/publish/rules/publish-results.ts';
import type { SocialPlatform } from '#shared/limits.ts';
import { isSocialPlatform, PLATFORM_NAMES, type SocialAccount, type SocialJob } from '#shared/social.ts';
import { fnv1aKey } from '#shared/text-key.ts';
import { auth } from '#ui/account/auth-store.ts';
import { correctNotices, type InboxNotice, ownerOf, pushNotices } from '#ui/features/inbox/inbox-store.ts';

const DAY_MS = 86_400_000;
const EXPIRING_MS = 7 * DAY_MS;
const REVOKE_ID = 'connection-revoke-left:';
const inCalendar = (jobId?: string) => ({ screen: 'schedule', id: jobId }) as const;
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

/** Takes notices away that are no longer true, and adds others. */
export function replaceNotices(ids: readonly string[], notices: readonly InboxNotice[]): void {
  correctNotices((notice) => (ids.includes(notice.id) ? null : notice));
  pushOwnNotices(notices);
}

/** A post that has failed waits for the user, unless he has sent it again or taken it over. */
function isOpenFailure(job: SocialJob, ledger: LedgerView, now: number): boolean {
  const { retried, byHand } = jobRetryState(job, ledger, now);
  return job.status === 'failed' && retried !== 'ok' && !byHand;
}

function jobNotices(jobs: readonly SocialJob[], ledger: LedgerView, now: number) {
  return jobs.flatMap((job): InboxNotice[] => {
    const { id, status, platform, title } = job;
    // A post that was uploaded early is reported only from its publishing time on.
    const shownFrom = (status === 'done' && job.preUploaded && Date.parse(job.scheduledAt ?? '')) || 0;
    const at = Math.max(shownFrom, Date.parse(job.updatedAt ?? job.createdAt ?? ''));
    if (Number.isNaN(at) || !isSocialPlatform(platform)) return [];
    const base = { at: iso(at), platform, target: inCalendar(id) };
    if (status === 'done' && !isPreUploaded(job, now)) {
      const text = `${prefixOf(title)}${PLATFORM_NAMES[platform]}에 올렸어요`;
      const read = now - at > DAY_MS || undefined;
      return [{ ...base, id: `upload-done:${id}`, kind: 'upload-done', text, read }];
    }
    if (!isOpenFailure(job, ledger, now)) return [];
    const text = failureText(title, platform, failureReasonOf(job));
    return [{ ...base, id: `upload-fail:${id}`, kind: 'upload-fail', text }];
  });
}

const scheduledText = (title: string | undefined, platform: SocialPlatform, at: string) =>
  `${prefixOf(title)}${scheduleText(at)} ${PLATFORM_NAMES[platform]}에 올려요`;

/** The user has scheduled the post himself, so it is no news. */
export const scheduledNotice = (jobId: string, text: string, now: number): InboxNotice => ({
  id: `upload-scheduled:${jobId}`,
  kind: 'upload-scheduled',
  at: iso(now),
  text,
  read: true,
  target: inCalendar(jobId),
});

/** Lets the inbox tell what is true of posts now: some were withdrawn, moved or sent again since. */
export function noticePosts(jobs: readonly SocialJob[], ledger: LedgerView, now: number): void {
  const byId = new Map(jobs.map((job) => [job.id, job]));
  correctNotices((notice) => {
    const job = byId.get(notice.id.slice(notice.kind.length + 1));
    if (!job) return notice;
    if (notice.kind === 'upload-fail') return isOpenFailure(job, ledger, now) ? notice : null;
    if (notice.kind !== 'upload-scheduled') return notice;
    if (job.status === 'canceled') return null;
    if (job.status !== 'queued' || !job.scheduledAt) return notice;
    const isTrue = notice.text.includes(scheduleText(job.scheduledAt));
    return isTrue ? notice : { ...notice, text: scheduledText(job.title, job.platform, job.scheduledAt) };
  });
  pushOwnNotices(jobNotices(jobs, ledger, now));
}

/** A post that got no job is known by what was sent, so that its repeat settles the notice. */
const unsentId = ({ payload: { platform, accountId, filePath } }: PublishResult) =>
  `upload-fail:${fnv1aKey(JSON.stringify([platform, accountId, filePath]))}`;

/** Immediate posts are reported later, through their jobs. */
const publishNotices = (results: readonly PublishResult[], now: number) =>
  results.flatMap((result): InboxNotice[] => {
    const { job, payload } = result;
    const { platform, title } = payload;
    const base = { at: iso(now), platform, target: inCalendar(job?.id) };
    if (!job || !hasSucceeded(result)) {
      const id = job ? `upload-fail:${job.id}` : unsentId(result);
      const text = isMaybeScheduled(result, now)
        ? `${placeOf(title, platform)} ${JOB_LABELS.maybeScheduled}`
        : failureText(title, platform, resultReason(result));
      return [{ ...base, id, kind: 'upload-fail', text }];
    }
    if (Number.isNaN(Date.parse(job.scheduledAt ?? ''))) return [];
    return [{ ...scheduledNotice(job.id, scheduledText(title, platform, job.scheduledAt!), now), platform }];
  });

/** Tells how posts ended, in place of what was told of the same ones before. */
export const noticeResults = (results: readonly PublishResult[], now: number) =>
  replaceNotices(results.map(unsentId), publishNotices(results, now));

export function expiryOf({ expiresAt }: SocialAccount, now: number): 'expired' | 'expiring' | null {
  const left = Date.parse(expiresAt ?? '') - now;
  if (left <= 0) return 'expired';
  return left < EXPIRING_MS ? 'expiring' : null;
}

const connectionNotices = (accounts: readonly SocialAccount[], now: number) =>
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

/** Tells which connections end, and takes back what was settled since. */
export function noticeConnections(accounts: readonly SocialAccount[], now: number): void {
  const notices = connectionNotices(accounts, now);
  const owner = ownerOf(auth.get().state?.email);
  correctNotices((notice) => {
    const { id, kind, platform } = notice;
    const isSettled =
      kind === 'connection-revoke-left'
        ? accounts.some((account) => account.platform === platform)
        : kind.startsWith('connection-') && !notices.some((open) => open.id === id);
    return isSettled && notice.owner === owner ? null : notice;
  });
  pushOwnNotices(notices);
}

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
