/** Links for reviewing a film. The film is stored privately in the object store, and the server manages the links. */
import { randomUUID } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { fileSize } from '#kit/file-facts.ts';
import { hashFileWith } from '#kit/hash-file.ts';
import type { PutImpl } from '#server/object-store.ts';
import type { OwnServer, ServerAnswer } from '#server/own-server.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { clamp } from '#shared/numbers.ts';
import { asRecord, isText, listOf } from '#shared/record.ts';
import { isUuid } from '#shared/uuid.ts';
import { isCount, isOneOf } from '../fetched-fields.ts';
import { HEALTH_KEEP } from '../health-keep.ts';
import type { LinkAnswer, LinkChange, NewLink } from './requests.ts';
import { isPassword, isShareId, pickComment, pickShare, pickShareFeatures } from './share-records.ts';

const CALL = { path: '/api/share', bearer: 'optional', timeoutMs: 30_000, maxBytes: 512 * 1024 } as const;
const TITLE_MAX = 80;
const DURATION_MAX_S = 36_000;
const CHUNK_BYTES = 1024 * 1024;
const UPLOAD_PATH = /^share\/(?!\.\.?\/)[^/\\]{1,80}\/[0-9a-f-]{36}\.mp4$/;
const SERVER_KEYS = ['off', 'upstream', 'limit', 'too_big', 'not_found', 'bad_request', 'gone'];
const STATUS_REASONS: Record<number, string> = {
  400: 'bad_request',
  401: 'auth',
  404: 'not_found',
  413: 'bad_request',
  429: 'limit',
  503: 'off',
};

type Unchecked<Fields> = { [Name in keyof Fields]?: unknown };

interface Creation extends Unchecked<NewLink> {
  filePath: string;
  title: string;
  durationS?: number | null;
  onProgress(percent: number): void;
}

function reasonOf(answer: ServerAnswer): string {
  if (answer.kind !== 'refused') return 'upstream';
  const error = asRecord(answer.body)?.error;
  return isOneOf(SERVER_KEYS, error) ? error : (STATUS_REASONS[answer.status] ?? 'upstream');
}

/** The response's record; null unless the status is 200. */
const bodyOf = (answer: ServerAnswer) =>
  answer.kind === 'ok' && answer.status === 200 ? (asRecord(answer.body) ?? {}) : null;

function linkOf(answer: ServerAnswer): LinkAnswer {
  const share = pickShare(bodyOf(answer)?.share);
  return share ? { ok: true, share } : failed(reasonOf(answer));
}

const flagOf = (value: unknown) => (typeof value === 'boolean' ? value : undefined);

export type ShareClient = ReturnType<typeof createShareClient>;

export function createShareClient({ server, put }: { server: OwnServer; put: PutImpl | null }) {
  let running: AbortController | null = null;
  const post = (json: object, signal?: AbortSignal) => server.call({ ...CALL, json, signal });
  const features = async () => put && pickShareFeatures((await server.health(HEALTH_KEEP))?.share);

  /** Sends a request of which only the status matters, so the response isn't parsed. */
  async function tell(json: object): Promise<OkAnswer> {
    const answer = await server.call({ ...CALL, json, raw: true });
    return bodyOf(answer) ? { ok: true } : failed(reasonOf(answer));
  }

  const stop = async (id: unknown) =>
    isShareId(id) ? linkOf(await post({ op: 'stop', id })) : failed('bad_request');

  async function upload(input: Creation, bytes: number, signal: AbortSignal) {
    const sha256 = await hashFileWith('sha256', input.filePath, signal).catch(() => null);
    if (!sha256) return failed('not_found');
    const intent = await post({ op: 'intent', bytes, sha256 }, signal);
    const { token: grant, pathname } = bodyOf(intent) ?? {};
    const token = asRecord(grant)?.clientToken ?? grant;
    if (!isText(token) || !token || !isText(pathname) || !UPLOAD_PATH.test(pathname))
      return failed(reasonOf(intent));
    // Opens the file when the first part is needed, so that an upload that never starts leaves no file open.
    async function* pieces() {
      yield* createReadStream(input.filePath, { highWaterMark: CHUNK_BYTES });
    }
    const stored = await put!(pathname, pieces(), {
      token,
      access: 'private',
      contentType: 'video/mp4',
      size: bytes,
      abortSignal: signal,
      onProgress: (sent) => input.onProgress(clamp(Math.round((sent / bytes) * 100), 0, 100)),
    }).catch(() => null);
    return stored ? { ok: true as const, pathname, sha256 } : failed('upstream');
  }

  async function makeLink(input: Creation, signal: AbortSignal): Promise<LinkAnswer> {
    const offer = await features();
    if (!offer) return failed('off');
    const days = Number(input.days);
    const password = input.password === '' ? undefined : (input.password ?? undefined);
    if (!offer.days.includes(days) || (password !== undefined && !isPassword(password)))
      return failed('bad_request');
    const bytes = await fileSize(input.filePath);
    if (bytes === 0) return failed('not_found');
    if (bytes > offer.maxBytes) return failed('too_big');

    const stored = await upload(input, bytes, signal);
    if (signal.aborted) return failed('cancelled');
    if (!stored.ok) return stored;

    const { durationS } = input;
    const request = {
      op: 'create',
      requestId: randomUUID(),
      pathname: stored.pathname,
      sha256: stored.sha256,
      title: input.title.slice(0, TITLE_MAX),
      days,
      password,
      allowDownload: input.allowDownload === true,
      allowComments: input.allowComments !== false,
      durationS: isCount(durationS) && durationS <= DURATION_MAX_S ? durationS : undefined,
    };
    // This request is never aborted, because only its answer identifies the link that must be stopped after a cancel.
    // The server creates one link for each request id.
    let answer = await post(request);
    if (answer.kind === 'unanswered' || answer.kind === 'never-sent') answer = await post(request);
    const made = linkOf(answer);
    if (!signal.aborted) return made;
    if (made.ok) await stop(made.share.id);
    return failed('cancelled');
  }

  return {
    features,

    async create(input: Creation): Promise<LinkAnswer> {
      if (running) return failed('busy');
      running = new AbortController();
      try {
        return await makeLink(input, running.signal);
      } finally {
        running = null;
      }
    },

    cancel(): boolean {
      running?.abort();
      return running !== null;
    },

    async list() {
      const answer = await server.call(CALL);
      const body = bodyOf(answer);
      if (!body) return failed(reasonOf(answer));
      return { ok: true as const, shares: listOf(body.shares).flatMap((row) => pickShare(row) ?? []) };
    },

    async update(id: unknown, fields: Unchecked<LinkChange>): Promise<LinkAnswer> {
      const { password } = fields;
      const isPasswordGood = password === undefined || password === null || isPassword(password);
      if (!isShareId(id) || !isPasswordGood) return failed('bad_request');
      return linkOf(
        await post({
          op: 'update',
          id,
          restore: fields.restore === true || undefined,
          allowDownload: flagOf(fields.allowDownload),
          allowComments: flagOf(fields.allowComments),
          password,
        }),
      );
    },

    stop,

    async comments(id: unknown) {
      if (!isShareId(id)) return failed('bad_request');
      const answer = await server.call({ ...CALL, path: `${CALL.path}?id=${id}&comments=1` });
      const body = bodyOf(answer);
      if (!body) return failed(reasonOf(answer));
      return { ok: true as const, comments: listOf(body.comments).flatMap((row) => pickComment(row) ?? []) };
    },

    deleteComment: async (id: unknown, commentId: unknown) =>
      isShareId(id) && isUuid(commentId)
        ? tell({ op: 'delete-comment', id, commentId })
        : failed('bad_request'),
    markRead: async (id: unknown) => (isShareId(id) ? tell({ op: 'read', id }) : failed('bad_request')),
    busy: () => running !== null,
  };
}
