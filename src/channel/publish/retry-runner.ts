/** Repeats a failed upload, but only when the server's own list says that it can't have been published. */
import { isMp4 } from '#exports/library/rows.ts';
import { quickFingerprint } from '#kit/quick-fingerprint.ts';
import { failed } from '#shared/answer.ts';
import {
  isSocialPlatform,
  maybePostedJob,
  type PublishAnswer,
  type PublishPayload,
  type PublishRequest,
  SCHEDULE_LEAD_MS,
  type SocialJob,
} from '#shared/social.ts';
import { type PublishLedger, repeatedJobs } from './publish-ledger.ts';
import type { SocialClient } from './social-client.ts';

interface RetryRunnerOptions {
  ledger: Pick<PublishLedger, 'list'>;
  client: Pick<SocialClient, 'accounts' | 'jobs'>;
  publish(request: PublishRequest, retryOf: string): Promise<PublishAnswer>;
  now?: () => number;
}

interface RetryWay {
  /** Lets the server run the same job again. Without this function a new job is created. */
  sameRow?(filePath: string): Promise<PublishAnswer>;
  /** The file, already checked by the caller. Used only for `sameRow`, when there is no entry in the record. */
  filePath?: string | null;
}

const uncertain = (reason: string): PublishAnswer => ({ ok: false, uncertain: true, reason });

/**
 * The content of a repeated upload. The user may have changed a post's texts and time after sending it, which only its
 * job tells. A publishing time in the past is removed, so that the video is published at once.
 */
function retryPayload(sent: PublishPayload, job: SocialJob, now: number): PublishPayload {
  const { title = sent.title, description = sent.description, tags = sent.tags } = job;
  const { scheduledAt = sent.scheduledAt } = job;
  const isAhead = Date.parse(scheduledAt ?? '') > now + SCHEDULE_LEAD_MS;
  return { ...sent, title, description, tags, scheduledAt: isAhead ? scheduledAt! : undefined };
}

export type RetryRunner = ReturnType<typeof createRetryRunner>;

export function createRetryRunner({ ledger, client, publish, now = Date.now }: RetryRunnerOptions) {
  const running = new Set<string>();
  /**
   * The jobs that must not be repeated, with those that repeat them, if known. Kept in memory, so that this works even when
   * the record can't be written.
   */
  const attempted = new Map<string, string | null>();

  async function run(jobId: string, { sameRow, filePath }: RetryWay): Promise<PublishAnswer> {
    const rows = await ledger.list().catch(() => []);
    const row = rows.find((each) => each.jobId === jobId);
    const isOpen =
      attempted.has(jobId) && !rows.some((each) => each.canceled && each.jobId === attempted.get(jobId));
    if (isOpen || row?.byHand || repeatedJobs(rows).has(jobId)) return uncertain('retried');
    // Checked before "missing" is returned, since that answer allows the page to send the video as new.
    const listed = await client.jobs();
    const job = listed.ok ? listed.jobs.find(({ id }) => id === jobId) : undefined;
    if (!job || job.status === 'canceled') return failed('state');
    if (job.status !== 'failed' || maybePostedJob(job)) return uncertain('state');

    const path = row?.filePath ?? filePath;
    if (!path) return failed('missing');
    if (!isMp4(path)) return failed('file');
    if (row && (await quickFingerprint(path).catch(() => null)) !== row.fingerprint) return failed('file');
    if (sameRow) {
      const answer = await sameRow(path);
      // A repeated job reports its own state, and may be repeated again if it fails. Only after an unclear answer is
      // that forbidden.
      if (!answer.ok && answer.uncertain) attempted.set(jobId, null);
      return answer;
    }
    if (!row) return failed('missing');
    const { platform, accountId, payload } = row;
    if (!isSocialPlatform(platform)) return failed('file');
    // Another account of the same platform may be another channel, so only the user can choose it.
    const connected = await client.accounts();
    if (connected.ok && !connected.accounts.some(({ id }) => id === accountId)) return failed('account');
    const answer = await publish(
      { filePath: path, platform, accountId, ...retryPayload(payload, job, now()) },
      jobId,
    );
    if (answer.ok || answer.uncertain) attempted.set(jobId, answer.ok ? answer.job.id : null);
    return answer;
  }

  return {
    async retry(jobId: string, way: RetryWay = {}): Promise<PublishAnswer> {
      if (running.has(jobId)) return uncertain('busy');
      running.add(jobId);
      try {
        return await run(jobId, way);
      } finally {
        running.delete(jobId);
      }
    },
    /** Forbids repeating a job that may have been published in another way that couldn't be recorded. */
    forbid: (jobId: string) => void attempted.set(jobId, null),
    attempted: () => [...attempted.keys()],
  };
}
