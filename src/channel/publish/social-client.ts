/**
 * The only code that calls the server's publishing functions. Videos are uploaded directly to the object store. The
 * server stores a job before it posts, so an upload without an answer is reported as `uncertain`.
 */
import { createReadStream } from 'node:fs';
import { fileSize } from '#kit/file-facts.ts';
import { hashFileWith } from '#kit/hash-file.ts';
import { type Patience, untilFinal } from '#kit/patience.ts';
import { createRunCount } from '#kit/run-count.ts';
import type { PutImpl } from '#server/object-store.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { same } from '#shared/project/checks/fields.ts';
import { asRecord } from '#shared/record.ts';
import {
  MAX_UPLOAD_BYTES,
  type PostTexts,
  type PublishAnswer,
  type PublishFailure,
  type PublishRequest,
  postTextsOf,
  type SocialAccount,
  type SocialJob,
} from '#shared/social.ts';
import { createFacebookPages } from './facebook-pages.ts';
import type { AccountList, JobsAnswer, Revoked } from './requests.ts';
import { createGateway, type GatewayOptions, type Outcome, textsIn } from './social-gateway.ts';

const NOT_OK = { ok: false } as const;
const CHUNK_BYTES = 1024 * 1024;
const MAX_HANDLE = 253;
/** A network that was lost for a moment is back by then. */
const LIST_PATIENCE: Patience = { firstMs: 1000, longestMs: 2000, attempts: 4 };
const LIST_WAIT_MS = 10_000;
const RETRY_REFUSALS = ['maybe_posted', 'fix_first', 'wait_day', 'other_file', 'not_failed', 'too_many'];
const REVOKE_RESULTS: readonly Revoked[] = ['revoked', 'unsupported', 'failed'];

interface SocialClientOptions extends GatewayOptions {
  /** Null when there is no object store. */
  putImpl: PutImpl | null;
  /** Used for Facebook's pictures. */
  fetchImpl?: typeof fetch;
}

/**
 * Whether a request may have published something. It can't have when it never arrived, or when the server refused it
 * before storing a job.
 */
const mayHavePosted = ({ failure, status }: Outcome) =>
  failure !== 'unreached' && !(status >= 400 && status < 500);

/** A job with the fields that it has. The server may say null for the others. */
function jobFrom(value: unknown): SocialJob | null {
  const told = asRecord(value);
  const fields = Object.entries(told ?? {}).filter(([, field]) => field !== null);
  return told && (Object.fromEntries(fields) as unknown as SocialJob);
}

function changeAnswer({ status }: Outcome): JobsAnswer {
  if (status === 200) return { ok: true };
  return status ? { ok: false, status } : NOT_OK;
}

export type SocialClient = ReturnType<typeof createSocialClient>;

export function createSocialClient({ putImpl, fetchImpl = fetch, ...options }: SocialClientOptions) {
  const gateway = createGateway(options);
  const { now = Date.now } = options;
  const { request, features } = gateway;

  async function jobs(): Promise<OkAnswer<{ jobs: SocialJob[] }>> {
    const { body } = await request('/api/social/jobs');
    return Array.isArray(body.jobs)
      ? { ok: true, jobs: body.jobs.flatMap((job) => jobFrom(job) ?? []) }
      : NOT_OK;
  }

  /** Changes a post. If the answer was lost, now or at an earlier try, the list of posts tells whether it was done. */
  async function changeJob(
    id: string,
    change: object,
    isDone: (job: SocialJob) => boolean,
  ): Promise<JobsAnswer> {
    const outcome = await request('/api/social/jobs', change);
    const answer = changeAnswer(outcome);
    if (answer.ok || outcome.failure === 'unreached') return answer;
    const listed = await untilFinal(jobs, ({ ok }) => ok, AbortSignal.timeout(LIST_WAIT_MS), LIST_PATIENCE);
    const job = listed.ok && listed.jobs.find((each) => each.id === id);
    return job && isDone(job) ? { ok: true } : answer;
  }

  const sends = createRunCount();
  let stop = new AbortController();

  /** Uploads a file. After any failure, no job exists. */
  async function uploadBlob(filePath: string) {
    const { signal } = stop;
    const blob = await upload(filePath, signal);
    if (signal.aborted) return failed('stopped');
    if (typeof blob === 'number') return { ...NOT_OK, status: blob };
    return blob ? { ok: true as const, blob } : NOT_OK;
  }

  /** Returns the HTTP status if the server refuses the file, and null after other failures. */
  async function upload(filePath: string, signal: AbortSignal) {
    const size = await fileSize(filePath);
    if (!putImpl || size === 0 || size > MAX_UPLOAD_BYTES) return null;
    const sha256 = await hashFileWith('sha256', filePath, signal).catch(() => null);
    if (!sha256) return null;
    const { body, status } = await request('/api/upload/intent', {
      filename: 'short.mp4',
      bytes: size,
      sha256,
    });
    if (signal.aborted) return null;
    const token = asRecord(body.token)?.clientToken ?? body.token;
    if (typeof token !== 'string' || typeof body.pathname !== 'string') return status;
    const stream = createReadStream(filePath, { highWaterMark: CHUNK_BYTES }).on('error', () => {});
    try {
      const { url } = await putImpl(body.pathname, stream, {
        access: 'public',
        contentType: 'video/mp4',
        token,
        size,
        abortSignal: signal,
      });
      return { blobUrl: url, sha256 };
    } catch {
      return null;
    } finally {
      stream.destroy();
    }
  }

  return {
    async accounts(): Promise<OkAnswer<AccountList>> {
      const { body } = await request('/api/social/accounts?holds=1');
      if (!Array.isArray(body.accounts)) return NOT_OK;
      const youtube = asRecord(body.dailyLeft)?.youtube as number;
      return {
        ok: true,
        accounts: body.accounts,
        available: textsIn(body.available),
        dailyLeft: Number.isInteger(youtube) && youtube >= 0 ? { youtube } : undefined,
        onHold: textsIn(body.onHold),
        heldAccounts: Array.isArray(body.heldAccounts)
          ? body.heldAccounts.filter((held): held is SocialAccount => typeof asRecord(held)?.id === 'string')
          : undefined,
        confirmedOpen: textsIn(body.confirmedOpen),
      };
    },

    async connect(platform: string, given?: unknown): Promise<OkAnswer<{ url: string }>> {
      const typed = platform === 'bluesky' && typeof given === 'string' ? given.trim() : '';
      const handle = typed.slice(0, MAX_HANDLE) || undefined;
      const { url } = (await request('/api/social/connect', { platform, handle })).body;
      return typeof url === 'string' && url.startsWith('https://') ? { ok: true, url } : NOT_OK;
    },

    async disconnect(accountId: string): Promise<OkAnswer<{ revoked?: Revoked }>> {
      const { status, body } = await request('/api/social/disconnect', { accountId });
      return status === 200
        ? { ok: true, revoked: REVOKE_RESULTS.find((word) => word === body.revoked) }
        : NOT_OK;
    },

    jobs,

    cancel: (jobId: string) => changeJob(jobId, { jobId }, ({ status }) => status === 'canceled'),
    reschedule: (jobId: string, scheduledAt: string) =>
      changeJob(
        jobId,
        { jobId, scheduledAt },
        (job) => Date.parse(job.scheduledAt ?? '') === Date.parse(scheduledAt),
      ),
    /** Changes a post's text. The field must not be named `jobId`, because an older server would cancel the job. */
    edit: (editId: string, texts: PostTexts) =>
      changeJob(editId, { editId, ...postTextsOf(texts) }, (job) =>
        same(postTextsOf(texts), postTextsOf(job)),
      ),

    async publish({ filePath, scheduledAt, ...post }: PublishRequest): Promise<PublishAnswer> {
      const sent = await uploadBlob(filePath);
      if (!sent.ok) return sent;
      // The server refuses a time that has passed during the upload. The post is due then, so the time is left out.
      const due = Date.parse(scheduledAt ?? '') <= now() ? undefined : scheduledAt;
      const outcome = await request('/api/social/publish', { ...sent.blob, ...post, scheduledAt: due });
      const job = jobFrom(outcome.body.job);
      if (job) return { ok: true, job };
      const { status, error, failure } = outcome;
      const answer: PublishFailure = { ok: false, step: 'publish', status };
      // Only newer servers guarantee that no job was stored when they give this answer.
      if (status === 502 && error === 'store' && (await features()).features.includes('publish-store-first'))
        return { ...answer, notStored: true };
      if (failure) answer[failure === 'lost' ? 'aborted' : 'unreached'] = true;
      if (mayHavePosted(outcome)) answer.uncertain = true;
      return answer;
    },

    /** Lets the server repeat a failed job with a new upload of its file. */
    async retry({ jobId, filePath }: { jobId: string; filePath: string }): Promise<PublishAnswer> {
      const sent = await uploadBlob(filePath);
      if (!sent.ok) return sent;
      const outcome = await request('/api/social/publish', { retryId: jobId, ...sent.blob });
      const job = jobFrom(outcome.body.job);
      if (job) return { ok: true, job };
      if (outcome.status === 409) {
        const code = RETRY_REFUSALS.find((key) => key === outcome.error) ?? 'other';
        return { ok: false, reason: 'not-retryable', code };
      }
      return mayHavePosted(outcome) ? { ok: false, uncertain: true } : { ...NOT_OK, status: outcome.status };
    },

    /** Everything that is sent meanwhile can be stopped, until the server has been asked to post it. */
    stoppable<Result>(send: () => Promise<Result>): Promise<Result> {
      if (!sends.isRunning()) stop = new AbortController();
      return sends.during(send);
    },
    stop: () => stop.abort(),

    features,

    async creatorInfo(accountId: string): Promise<OkAnswer<{ info: unknown }>> {
      const { status, body } = await request('/api/social/creator-info', { accountId });
      if (status === 200 && asRecord(body.info)) return { ok: true, info: body.info };
      return failed(status === 409 ? 'reconnect' : 'failed');
    },

    facebookPages: createFacebookPages(gateway, fetchImpl),
  };
}
