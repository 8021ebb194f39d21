import type { OwnServer } from '#server/own-server.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { asRecord } from '#shared/record.ts';
import { createChurchCall, isRefusal, isSignInGone, type Reply } from './church-call.ts';
import { type LyricSyncInput, lyricSync } from './lyric-sync.ts';
import {
  isUuid,
  readLibrary,
  readLibraryLink,
  readProfile,
  readSermonDetail,
  readSermons,
  readUploadLinks,
} from './records.ts';

const LIBRARY = '/api/church/library';
/** The server answers only after the picture is finished, and the answer contains it. */
const THUMB_LIMITS = { timeoutMs: 180_000, maxBytes: 16 * 1024 * 1024 };
const REFUSED = { ok: false } as const;

type ThumbAiAnswer =
  | { ok: true; status: 200; body: unknown }
  | {
      ok: false;
      reason: 'invalid' | 'login' | 'network' | 'off' | 'space' | 'failed';
      status?: number;
      code?: string;
    };

export type ChurchClient = ReturnType<typeof createChurchClient>;

function answerOf<Fields extends object>(
  reply: Reply | null,
  read: (fields: Reply['fields']) => Fields | null,
): OkAnswer<Fields> {
  if (isSignInGone(reply)) return failed('church_account');
  const fields = reply && reply.status < 300 && read(reply.fields);
  return fields ? { ok: true, ...fields } : REFUSED;
}

/** Calls the church paths of our server. It stores nothing, never repeats a request and never throws. */
export function createChurchClient(server: Pick<OwnServer, 'call' | 'accessToken'>) {
  const call = createChurchCall(server);
  return {
    profile: async () =>
      answerOf(await call('/api/church/profile'), (fields) => {
        const profile = readProfile(fields);
        return profile && { profile };
      }),

    sermons: async () =>
      answerOf(await call('/api/church/sermons'), (fields) => {
        const sermons = readSermons(fields.sermons);
        return sermons && { sermons };
      }),

    async sermon(id: unknown) {
      const reply = isUuid(id) ? await call(`/api/church/sermons?id=${id}`) : null;
      if (reply?.status === 404) return failed('not_found');
      return answerOf(reply, (fields) => {
        const sermon = readSermonDetail(fields.sermon);
        return sermon && { sermon };
      });
    },

    async libraryList() {
      const reply = await call(LIBRARY);
      return isRefusal(reply, 503, 'library_unavailable')
        ? failed('unavailable')
        : answerOf(reply, readLibrary);
    },

    async libraryDownload({ id, kind }: { id?: unknown; kind?: unknown }) {
      const isGood = isUuid(id) && (kind === 'plain' || kind === 'named');
      const reply = isGood ? await call(LIBRARY, { action: 'download', id, kind }) : null;
      return reply?.status === 404 || reply?.status === 400
        ? failed('not_found')
        : answerOf(reply, readLibraryLink);
    },

    libraryUploadUrl: async (files: Record<string, { sizeBytes: number; ext?: string }>) =>
      answerOf(asRecord(files) && (await call(LIBRARY, { action: 'upload-url', files })), readUploadLinks),

    async libraryPublish(input: { itemId: string } & Record<string, unknown>) {
      const reply = isUuid(input?.itemId) ? await call(LIBRARY, { ...input, action: 'publish' }) : null;
      return answerOf(reply, ({ id }) => (isUuid(id) ? { id: id.toLowerCase() } : null));
    },

    async libraryShow({ id, published }: { id?: unknown; published?: unknown }): Promise<OkAnswer> {
      const isGood = isUuid(id) && typeof published === 'boolean';
      const reply = isGood ? await call(LIBRARY, { action: 'show', id, published }) : null;
      return answerOf(reply, ({ ok }) => (ok === true ? {} : null));
    },

    lyricSync: (input: LyricSyncInput) => lyricSync(call, input),

    /** Runs one step of making a thumbnail with AI. Request and answer are passed on unchanged. */
    async thumbAi(body: unknown): Promise<ThumbAiAnswer> {
      if (!asRecord(body)) return { ok: false, reason: 'invalid' };
      const token = await server.accessToken();
      if (!token) return { ok: false, reason: 'login' };
      const reply = await call('/api/ai-create', body, { ...THUMB_LIMITS, token });
      if (!reply || reply.status === 504) return { ok: false, reason: 'network' };
      const { status, fields } = reply;
      if (status === 200 && reply.body !== null) return { ok: true, status, body: reply.body };
      if (isRefusal(reply, 507, 'space')) return { ok: false, reason: 'space' };
      const reason = isRefusal(reply, 503, 'off') ? 'off' : status === 401 ? 'login' : 'failed';
      const { error } = fields;
      const isCode = typeof error === 'string' && /^[a-z_]{1,24}$/.test(error);
      return { ok: false, status, reason, ...(isCode && { code: error }) };
    },
  };
}
