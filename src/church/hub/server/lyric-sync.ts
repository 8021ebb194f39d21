import { createHash } from 'node:crypto';
import { commonPairs } from '#shared/common-pairs.ts';
import { same } from '#shared/project/checks/fields.ts';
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

/** With `otherLines`, it is an earlier answer about these lines. The user has divided, joined or added some since. */
export type LyricSyncAnswer =
  | ({ ok: true; otherLines?: string[] } & LyricSyncResult)
  | {
      ok: false;
      reason: 'invalid' | 'church_account' | 'unreachable' | 'off' | 'no_words' | 'gone' | 'space' | 'failed';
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

const isLike = (lines: readonly string[], earlier: readonly string[]): boolean => {
  const [now, before] = [lines, earlier].map((texts) => [...texts.join('').replace(/\s/g, '')]) as [
    string[],
    string[],
  ];
  return 2 * commonPairs(now, before).length >= Math.max(now.length, before.length);
};

/**
 * The pictures of the congregation are uploaded anew for each request, so only whether there are any counts. An answer that
 * was lost also comes when the song is asked about with corrected lyrics.
 */
function wishOf({ audio, mode, focus, lines }: LyricSyncInput, asked: object) {
  const song = { sound: createHash('sha256').update(audio).digest('hex'), mode, hasFocus: Boolean(focus) };
  return {
    wish: { ...asked, focus: song.hasFocus },
    place: { song, lines: textsOf(lines) },
    isSamePlace(other: unknown) {
      const earlier = asRecord(other) ?? {};
      return same(earlier.song, song) && isLike(textsOf(lines), textsOf(earlier.lines));
    },
  };
}

/** Returns the lines that an earlier answer is about, unless each has only some other words now. */
function otherLinesOf({ earlierPlace }: Reply, lines: readonly unknown[]): string[] | undefined {
  if (!earlierPlace) return undefined;
  const [now, earlier] = [textsOf(lines), textsOf(asRecord(earlierPlace)?.lines)];
  const isInPlace = now.length === earlier.length && now.every((line, at) => isLike([line], [earlier[at]!]));
  return isInPlace ? undefined : earlier;
}

export async function lyricSync(call: ChurchCall, input: LyricSyncInput): Promise<LyricSyncAnswer> {
  const { requestId, audio, lines } = asRecord(input) ?? {};
  if (!isUuid(requestId) || typeof audio !== 'string' || !Array.isArray(lines))
    return { ok: false, reason: 'invalid' };
  const { timeoutMs, isFit, body, read } = (input.mode && MODES[input.mode]) || PLAIN;
  const asked = body(input);
  const reply = await call(
    '/api/church/lyric-sync',
    { requestId, ...asked },
    { timeoutMs, onlyOpen: input.onlyOpen, ...wishOf(input, asked) },
  );
  if (isSignInGone(reply)) return { ok: false, reason: 'church_account' };
  if (!reply) return { ok: false, reason: 'unreachable' };
  const result = reply.status === 200 && read(reply.fields);
  if (result) return { ok: true, ...result, otherLines: otherLinesOf(reply, lines) };
  if (isRefusal(reply, 410, 'gone')) return { ok: false, reason: 'gone' };
  if (isRefusal(reply, 503, 'off')) return { ok: false, reason: 'off' };
  if (isRefusal(reply, 507, 'space')) return { ok: false, reason: 'space' };
  return { ok: false, reason: isFit && reply.status === 422 ? 'no_words' : 'failed' };
}
