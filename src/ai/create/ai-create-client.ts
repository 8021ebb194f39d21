// Asks the server to make things, and downloads them. No function here throws or logs. The ledger in front of the server
// (`server/orders`) takes care that the same press is never paid for twice.
import { setTimeout as sleep } from 'node:timers/promises';
import { createJoinedWork } from '#kit/joined-work.ts';
import { TimeLimitError, withTimeLimit } from '#kit/time-limit.ts';
import type { PutImpl } from '#server/object-store.ts';
import type { ServerAnswer, ServerCall } from '#server/own-server.ts';
import type { AiKind } from '#shared/ai-kinds.ts';
import { failed } from '#shared/answer.ts';
import { asRecord } from '#shared/record.ts';
import { isUuid } from '#shared/uuid.ts';
import type { AiServer } from '../ai-server.ts';
import { featuresOf } from './ai-features.ts';
import { isJobId, isOneOf, isWithin } from './field-rules.ts';
import { type AiCreateRequest, pickCreate } from './pick-create.ts';
import {
  type AiComment,
  type DoneJob,
  LIMIT_WORDS,
  type OpenJob,
  pickComments,
  pickJob,
  reasonOf,
} from './pick-job.ts';
import { createResultFiles, MAX_ANSWER_BYTES, type Medium, type ResultFilesOptions } from './result-files.ts';
import type { SentFiles } from './sent-files.ts';

const CREATE_PATH = '/api/ai-create';
/**
 * Limits in milliseconds. Each is longer than the server's own, so that no request is given up that the server still
 * completes.
 */
const TIMEOUT_MS = { call: 70_000, poll: 20_000, ack: 10_000, drama: 185_000, upload: 60_000 };
const POLL_MS = 5000;
const FEATURES_KEEP = { keepMs: 5 * 60_000, failKeepMs: 30_000 };

const UPLOADS = {
  image: { maxBytes: 7 * 1024 * 1024, mimes: ['image/png', 'image/jpeg', 'image/webp'] },
  audio: {
    maxBytes: 10 * 1024 * 1024,
    mimes: ['audio/mpeg', 'audio/wav', 'audio/x-wav', 'audio/mp4', 'audio/webm', 'audio/ogg'],
  },
};
const UPLOAD_PATH = /^ai-in\/[\w-]+\/[A-Za-z0-9-]+$/;

export interface AiFailure {
  ok: false;
  reason: string;
  /** The limit that the user has reached, in the server's word (`reasonForUser`). */
  limit?: string;
  /** The job that the server ended, or that is no longer being waited for. */
  jobId?: string;
  /** The server ended the request without a result, and doesn't charge for it. */
  refunded?: true;
  /** This request has certainly not been carried out. An earlier one with its id may have. */
  unsent?: true;
  /** Only the answer was lost, and the result may still come. */
  isComing?: true;
  /** The result is finished, but this computer's disk has no room for it. */
  noRoom?: true;
}
type Done<Fields> = ({ ok: true } & Fields) | AiFailure;
export type JobAnswer = Done<
  (DoneJob | OpenJob) & { /** Of a scratch plan: its pictures name it. */ requestId?: string }
>;
export interface CommentsDone {
  ok: true;
  status: 'done';
  comments: AiComment[];
}
type CommentsAnswer = CommentsDone | AiFailure;

type Given = {
  requestId?: string;
  signal?: AbortSignal;
  /** Only fetches what was ordered before. If it has arrived or ended, the answer is "gone". */
  onlyOpen?: boolean;
  /** What tells this wish from others, when a file is sent with it that may get another address. */
  wish?: unknown;
};
/** The server's answer. `status` is 0 when there was none. */
interface Reply extends Pick<ServerAnswer, 'requestId' | 'orderedAt' | 'isComing'> {
  status: number;
  body: Record<string, unknown> | null;
}

export interface AiCreateClientOptions extends ResultFilesOptions {
  server: AiServer;
  /** The id of the user who is signed in. */
  account(): string | null;
  /** Null when there is no store for results. */
  putImpl: PutImpl | null;
  sentFiles: Pick<SentFiles, 'urlOf' | 'add'>;
  pollMs?: number;
}

export type AiCreateClient = ReturnType<typeof createAiCreateClient>;

function refusalOf({ status, body }: Reply): AiFailure {
  if (status !== 0) {
    const limit = isOneOf(LIMIT_WORDS, body?.error) ? body?.error : undefined;
    return { ...failed(reasonOf(status, body)), ...(limit && { limit }) };
  }
  if (body?.error === 'space' || body?.error === 'gone') return failed(body.error);
  return { ...failed('unavailable'), ...(body?.error === 'unsent' && { unsent: true }) };
}

/** Whether the server itself says that the request has no result, or never had one. A gateway in front of it says no word. */
function isEnded({ status, body }: Reply): boolean {
  const { error, running } = body ?? {};
  if (error === 'repeat') return running !== true;
  return (status === 502 && typeof error === 'string') || (status === 422 && error === 'blocked');
}

const jobRefusalOf = (reply: Reply): AiFailure => ({
  ...refusalOf(reply),
  ...(isEnded(reply) && { refunded: true }),
  ...(reply.isComing && { isComing: true }),
});

export function createAiCreateClient(options: AiCreateClientOptions) {
  const { server, account, putImpl, sentFiles, isResultUrl, pollMs = POLL_MS } = options;
  const { fetchResult, fetchJson, discard, sweep } = createResultFiles(options);
  const joinPress = createJoinedWork<JobAnswer | CommentsAnswer>();
  const joinPoll = createJoinedWork<Done<DoneJob>>();
  /** Running polls and downloads with their jobs, so that they can be stopped. */
  const stops = new Map<AbortController, string>();
  let isClosed = false;

  async function send(path: ServerCall['path'], call: Partial<ServerCall>): Promise<Reply> {
    const answer = await server.call({
      path,
      bearer: 'required',
      timeoutMs: TIMEOUT_MS.call,
      maxBytes: MAX_ANSWER_BYTES,
      ...call,
    });
    const { requestId, orderedAt, isComing } = answer;
    if ('status' in answer)
      return { status: answer.status, body: asRecord(answer.body), requestId, orderedAt, isComing };
    if (answer.kind === 'no-space') return { status: 0, body: { error: 'space' } };
    if (answer.kind === 'not-open') return { status: 0, body: { error: 'gone' } };
    if (answer.kind === 'no-token') return { status: 401, body: null };
    if (answer.kind === 'never-sent') return { status: 0, body: { error: 'unsent' } };
    const isAnswered = answer.kind === 'malformed' || answer.kind === 'too-big';
    return { status: isAnswered ? 200 : 0, body: null, isComing };
  }

  async function stoppable<Result>(jobId: string, work: (signal: AbortSignal) => Promise<Result>) {
    const stop = new AbortController();
    if (isClosed) stop.abort();
    stops.set(stop, jobId);
    return work(stop.signal).finally(() => stops.delete(stop));
  }

  function answerOf(reply: Reply, kind?: AiKind): JobAnswer {
    const { status, body } = reply;
    if (status !== 200 && status !== 202) return jobRefusalOf(reply);
    const job = pickJob(body, isResultUrl, kind);
    if (!job) return jobRefusalOf(reply);
    if ('reason' in job) return { ...failed(job.reason), jobId: job.jobId, refunded: true };
    return { ok: true, ...job };
  }

  async function askJob(request: AiCreateRequest, { requestId, ...given }: Given): Promise<JobAnswer> {
    const reply = await send(CREATE_PATH, { json: { requestId, ...request }, ...given });
    const answer = answerOf(reply, request.kind);
    return answer.ok && request.option === 'plan'
      ? { ...answer, requestId: requestId ?? reply.requestId }
      : answer;
  }

  async function askComments({ prompt, language, tone }: AiCreateRequest): Promise<CommentsAnswer> {
    const json = { kind: 'comments', text: prompt, language, commentTone: tone };
    let reply = await send('/api/copy', { json });
    const isRepeat = reply.status === 409 && reply.body?.error === 'repeat';
    if (isRepeat && reply.body?.running === true) return failed('busy');
    // An earlier request with this id has ended without comments, so the ledger now takes another id.
    if (isRepeat) reply = await send('/api/copy', { json });
    const comments = reply.status === 200 && pickComments(reply.body);
    return comments ? { ok: true, status: 'done', comments } : refusalOf(reply);
  }

  /**
   * Orders a result. A caller that passes its own `requestId` must repeat the request itself, even after aborting it
   * with `signal`.
   */
  function create(
    asked: { kind: Exclude<AiKind, 'comments'>; [field: string]: unknown },
    given?: Given,
  ): Promise<JobAnswer>;
  function create(asked: unknown, given?: Given): Promise<JobAnswer | CommentsAnswer>;
  async function create(asked: unknown, { requestId, ...given }: Given = {}) {
    const request = pickCreate(asked, isResultUrl);
    if (!request) return failed('invalid');
    const givenId = isUuid(requestId) ? requestId : undefined;
    // Another user who asks for the same orders it for himself.
    const key = JSON.stringify([account(), request, givenId, given.onlyOpen]);
    return joinPress(key, () =>
      request.kind === 'comments' ? askComments(request) : askJob(request, { ...given, requestId: givenId }),
    );
  }

  interface PollEvents {
    onStatus?(status: OpenJob['status']): void;
    /** The server didn't answer, and is asked again. */
    onOutage?(): void;
  }

  const askAbout = async (jobId: string, signal: AbortSignal) =>
    answerOf(await send(`${CREATE_PATH}?job=${jobId}`, { timeoutMs: TIMEOUT_MS.poll, signal }));

  async function pollUntilEnd(
    jobId: string,
    signal: AbortSignal,
    { onStatus, onOutage }: PollEvents,
  ): Promise<Done<DoneJob>> {
    // Another user would be told that the job doesn't exist, and it would be lost to the one who ordered it.
    const user = account();
    const isOver = () => signal.aborted || account() !== user;
    while (!isOver()) {
      const answer = await askAbout(jobId, signal);
      if (isOver()) break;
      if (answer.ok && answer.status === 'done') return answer;
      if (!answer.ok && (answer.jobId || !['unavailable', 'upstream'].includes(answer.reason))) return answer;
      if (!answer.ok) onOutage?.();
      onStatus?.(answer.ok ? answer.status : 'running');
      await sleep(pollMs, null, { signal }).catch(() => {});
    }
    return { ...failed('canceled'), jobId };
  }

  function cancel(jobId?: string): boolean {
    const stopped = [...stops].filter(([, id]) => jobId === undefined || id === jobId);
    for (const [stop] of stopped) stop.abort();
    return stopped.length > 0;
  }

  return {
    isResultUrl,
    features: async () => featuresOf((await server.health(FEATURES_KEEP))?.aiCreate),
    create,

    /**
     * Waits until the job has ended, the server refuses, or the caller stops waiting. When the server can't be reached,
     * it asks again.
     */
    async poll(jobId: string, events: PollEvents = {}): Promise<Done<DoneJob>> {
      if (!isJobId(jobId)) return failed('invalid');
      return joinPoll(jobId, () => stoppable(jobId, (signal) => pollUntilEnd(jobId, signal, events)));
    },

    fetchResult: (
      url: unknown,
      medium: Medium,
      { jobId = 'x', label = 'ai', onOutage }: { jobId?: string; label?: string; onOutage?: () => void } = {},
    ) =>
      stoppable(jobId, (signal) => {
        async function isGone() {
          const answer = await askAbout(jobId, signal);
          return !answer.ok && answer.reason === 'notfound';
        }
        return fetchResult(url, medium, label, signal, { isGone, onOutage });
      }),
    fetchJson,

    /** Confirms that a result is stored on this computer, so that the server may delete it. */
    async ack(jobId: string): Promise<boolean> {
      if (!isJobId(jobId)) return false;
      const { status } = await send(CREATE_PATH, { json: { ack: jobId }, timeoutMs: TIMEOUT_MS.ack });
      return isWithin(status, 200, 299);
    },

    /**
     * `use` names what the file is for. Only for the same use it isn't sent again, because the server may delete its copy
     * as soon as a request has used it.
     */
    async upload(input: {
      kind: keyof typeof UPLOADS;
      mime: string;
      bytes: Uint8Array;
      use?: string;
      signal?: AbortSignal;
    }): Promise<Done<{ url: string }>> {
      const { kind, mime, bytes, use, signal = new AbortController().signal } = input;
      const { mimes, maxBytes } = UPLOADS[kind];
      if (!mimes.includes(mime) || !isWithin(bytes.length, 1, maxBytes)) return failed('invalid');
      if (!putImpl) return failed('off');
      const known = use && (await sentFiles.urlOf(use, bytes));
      if (known) return { ok: true, url: known };
      const permit = await send(CREATE_PATH, {
        json: { upload: { kind, mime, bytes: bytes.length } },
        signal,
      });
      if (permit.status !== 200) return refusalOf(permit);
      const { token, pathname } = permit.body ?? {};
      if (typeof token !== 'string' || typeof pathname !== 'string' || !UPLOAD_PATH.test(pathname))
        return failed('upstream');
      try {
        const { url } = await withTimeLimit(TIMEOUT_MS.upload, signal, (abortSignal, onProgress) =>
          putImpl(pathname, bytes, { access: 'public', contentType: mime, token, abortSignal, onProgress }),
        );
        if (!isResultUrl(url)) return failed('upstream');
        if (use) await sentFiles.add(use, bytes, url).catch(() => {});
        return { ok: true, url };
      } catch (error) {
        return failed(error instanceof TimeLimitError ? 'unavailable' : 'upstream');
      }
    },

    /** `orderedAt` tells when a voice was first ordered, in milliseconds. */
    async voice(
      json: Record<string, unknown>,
    ): Promise<Done<{ body: Record<string, unknown>; orderedAt?: number }>> {
      const reply = await send('/api/ai-voice', { json });
      if (reply.status === 200 && reply.body)
        return { ok: true, body: reply.body, orderedAt: reply.orderedAt };
      const refusal = refusalOf(reply);
      return reply.status === 409 && refusal.reason === 'invalid' ? failed('full') : refusal;
    },

    /** Requests a sermon drama. `status` is the HTTP status, `code` the server's reason for refusing. */
    async drama(json: Record<string, unknown>): Promise<Done<Reply> & { status?: number; code?: string }> {
      if (json.kind !== 'drama') return failed('invalid');
      const reply = await send(CREATE_PATH, { json, timeoutMs: TIMEOUT_MS.drama });
      const { status, body } = reply;
      if (status === 200 || status === 202) return body ? { ok: true, status, body } : failed('upstream');
      const code =
        typeof body?.error === 'string' && /^[a-z_]{1,24}$/.test(body.error) ? body.error : undefined;
      return { ...jobRefusalOf(reply), status: status || undefined, code };
    },

    /** Stops waiting for one job or for all, and their downloads. The jobs continue on the server. */
    cancel,
    close(): void {
      isClosed = true;
      cancel();
    },
    discard,
    sweep,
    signedIn: async () => (await server.accessToken()) !== null,
  };
}
