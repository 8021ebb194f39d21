import { asRecord, listOf } from '#shared/record.ts';
import { type ChurchCall, isRefusal, isSignInGone, type Reply } from './church-call.ts';
import { isUuid } from './records.ts';

export interface LyricSyncInput {
  /** Both steps of fitting lyrics use the same id. */
  requestId: string;
  /** Sound in Base64. Empty for "fit-upload". */
  audio: string;
  lines: readonly unknown[];
  /** Without a mode, the given lines are timed unchanged. */
  mode?: 'transcribe' | 'fit-upload' | 'fit';
  hints?: readonly unknown[];
  seconds?: number;
  chunks?: readonly unknown[];
  focus?: { files: readonly unknown[] };
  /** Only fetches what was ordered before. The reason "gone" means that there is nothing. */
  onlyOpen?: boolean;
}

/** Each mode returns its own fields. Their rows are unchecked, so the caller must check them. */
interface LyricSyncResult {
  lines?: unknown[];
  uploads?: { url: string }[];
  words?: unknown;
  starts?: unknown;
  split?: unknown;
  title?: unknown;
  focus?: unknown;
}

export type LyricSyncAnswer =
  | ({ ok: true } & LyricSyncResult)
  | {
      ok: false;
      /** With "late", the result still comes. */
      reason:
        | 'invalid'
        | 'church_account'
        | 'unreachable'
        | 'late'
        | 'off'
        | 'no_words'
        | 'gone'
        | 'space'
        | 'failed';
    };

interface Mode {
  /** Slightly longer than the server's own limit. */
  timeoutMs: number;
  /** Set for steps that report when no words were recognised. */
  isFit?: true;
  body(input: LyricSyncInput): object;
  read(fields: Reply['fields']): LyricSyncResult | null;
}

const textsOf = (value: unknown) => listOf(value).filter((entry) => typeof entry === 'string');

const PLAIN: Mode = {
  timeoutMs: 150_000,
  body: ({ audio, lines }) => ({ audio, lines }),
  read: ({ lines }) => (Array.isArray(lines) ? { lines } : null),
};

const MODES: Record<NonNullable<LyricSyncInput['mode']>, Mode> = {
  transcribe: {
    timeoutMs: 150_000,
    body: ({ audio, mode, hints }) => ({ audio, mode, hints: textsOf(hints) }),
    read: ({ words }) => (Array.isArray(words) ? { words } : null),
  },
  'fit-upload': {
    timeoutMs: 60_000,
    isFit: true,
    body: ({ mode, seconds, chunks }) => ({
      mode,
      seconds,
      chunks: listOf(chunks).map((chunk) => ({ bytes: asRecord(chunk)?.bytes ?? 0 })),
    }),
    read: ({ uploads }) =>
      Array.isArray(uploads)
        ? { uploads: uploads.map((place) => ({ url: textsOf([asRecord(place)?.url])[0] ?? '' })) }
        : null,
  },
  fit: {
    timeoutMs: 320_000,
    isFit: true,
    body: ({ audio, mode, lines, hints, focus }) => ({
      audio,
      mode,
      lines: textsOf(lines),
      hints: textsOf(hints),
      focus: Array.isArray(focus?.files) ? { files: textsOf(focus.files) } : undefined,
    }),
    read: ({ words = null, starts = null, split = null, title = null, focus = null }) => ({
      words,
      starts,
      split,
      title,
      focus,
    }),
  },
};

export async function lyricSync(call: ChurchCall, input: LyricSyncInput): Promise<LyricSyncAnswer> {
  const { requestId, audio, lines } = asRecord(input) ?? {};
  if (!isUuid(requestId) || typeof audio !== 'string' || !Array.isArray(lines))
    return { ok: false, reason: 'invalid' };
  const { timeoutMs, isFit, body, read } = (input.mode && MODES[input.mode]) || PLAIN;
  const asked = body(input);
  const reply = await call(
    '/api/church/lyric-sync',
    { requestId, ...asked },
    // The pictures of the congregation are uploaded anew for each request, so only whether there are any counts.
    { timeoutMs, onlyOpen: input.onlyOpen, wish: { ...asked, focus: Boolean(input.focus) } },
  );
  if (isSignInGone(reply)) return { ok: false, reason: 'church_account' };
  if (!reply) return { ok: false, reason: 'unreachable' };
  if (reply.status === 504) return { ok: false, reason: 'late' };
  const result = reply.status === 200 && read(reply.fields);
  if (result) return { ok: true, ...result };
  if (isRefusal(reply, 410, 'gone')) return { ok: false, reason: 'gone' };
  if (isRefusal(reply, 503, 'off')) return { ok: false, reason: 'off' };
  if (isRefusal(reply, 507, 'space')) return { ok: false, reason: 'space' };
  return { ok: false, reason: isFit && reply.status === 422 ? 'no_words' : 'failed' };
}
