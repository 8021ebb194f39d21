/** Rebuilds the server's answer about a job. Invalid entries in lists are skipped. */
import { type AiKind, type AiProvider, providerOf } from '#shared/ai-kinds.ts';
import { decimalText } from '#shared/numbers.ts';
import { asRecord, isText, textOf } from '#shared/record.ts';
import { type IsResultUrl, isJobId, isOneOf, isWholeWithin, isWithin } from './field-rules.ts';
import type { DubLine } from './pick-create.ts';
import { LYRIC_SECTIONS, type Lyrics } from './pick-song.ts';

const AI_FAIL_REASONS = ['blocked', 'upstream', 'off', 'busy', 'invalid', 'consent', 'full', 'notfound'];
/** With these words, the server refuses an order without doing the work, because a limit is reached. */
export const LIMIT_WORDS = ['daily', 'limit', 'budget'];
const REASON_OF_STATUS: Record<number, string> = {
  400: 'invalid',
  401: 'auth',
  404: 'notfound',
  429: 'busy',
};
const DAY_SECONDS = 86_400;
const HOUR_SECONDS = 3600;

export interface DubbedLine extends DubLine {
  url: string;
  /** The length of the sound. */
  seconds: number;
}

export interface PictureCheck {
  extra: string[];
  text: boolean;
  productSame?: number;
  fits?: boolean;
}

export interface DoneJob {
  jobId: string;
  status: 'done';
  /** The address of the result, which is checked when it is downloaded. */
  url?: string;
  lines?: DubbedLine[];
  seconds?: number;
  provider?: AiProvider;
  /** The server couldn't draw the sticker on the colour that is made transparent. */
  keyMissed?: true;
  // The following fields depend on the kind of the request. Answers about a running job never have them.
  thumbs?: { url: string }[];
  /** How many thumbnails or songs couldn't be made. */
  missed?: number;
  songs?: { url: string; seconds?: number }[];
  lyrics?: Lyrics;
  plan?: Record<string, unknown>;
  pauses?: boolean;
  /** By how much the application should speed up a voice, because the server didn't. */
  tempo?: number;
  check?: PictureCheck;
  questions?: unknown[];
  feels?: unknown[];
}

export interface OpenJob {
  jobId: string;
  status: 'queued' | 'running';
}
type EndedJob = { jobId: string; status: 'failed' | 'refunded'; reason: string };
type AiJob = DoneJob | OpenJob | EndedJob;

export interface AiComment {
  nick: string;
  text: string;
  likes: string;
}

type Told = Record<string, unknown>;

const flagOf = (value: unknown) => (typeof value === 'boolean' ? value : undefined);
const numberOf = (value: unknown, max: number) => (isWithin(value, 0, max) ? value : undefined);
const firstOf = (value: unknown, count: number) => (Array.isArray(value) ? value.slice(0, count) : undefined);

function entriesOf<Entry>(value: unknown, count: number, pick: (told: Told) => Entry | false) {
  if (!Array.isArray(value)) return undefined;
  const entries = value.map((entry) => pick(asRecord(entry) ?? {}));
  return entries.filter((entry): entry is Entry => entry !== false).slice(0, count);
}

export const dubbedLinesOf = (value: unknown, isResultUrl: IsResultUrl) =>
  entriesOf<DubbedLine>(
    value,
    400,
    ({ start, end, url, seconds, text }) =>
      isWithin(start, 0, DAY_SECONDS) &&
      isWithin(end, 0, DAY_SECONDS) &&
      isResultUrl(url) &&
      isWithin(seconds, 0, HOUR_SECONDS) && { start, end, url, seconds, text: textOf(text).slice(0, 500) },
  );

function checkOf(value: unknown): PictureCheck | undefined {
  const { extra, text, productSame, fits } = asRecord(value) ?? {};
  if (typeof text !== 'boolean' || !Array.isArray(extra)) return undefined;
  const things = extra.filter(isText).map((thing) => thing.slice(0, 40));
  return { extra: things.slice(0, 3), text, productSame: numberOf(productSame, 1), fits: flagOf(fits) };
}

function lyricsOf(value: unknown): Lyrics | undefined {
  const lyrics: Lyrics = { verse1: [], chorus: [], verse2: [] };
  for (const section of LYRIC_SECTIONS) {
    const lines = asRecord(value)?.[section];
    if (!Array.isArray(lines) || !lines.every(isText)) return undefined;
    lyrics[section] = lines.slice(0, 6).map((line) => line.slice(0, 40));
  }
  return lyrics;
}

const FIELDS_OF_KIND: Partial<Record<AiKind, (told: Told, isResultUrl: IsResultUrl) => Partial<DoneJob>>> = {
  image: ({ thumbs, missed }, isResultUrl) => ({
    thumbs: entriesOf(thumbs, 3, ({ url }) => isResultUrl(url) && { url }),
    missed: isWholeWithin(missed, 1, 3) ? missed : undefined,
  }),
  music: ({ songs, missed, lyrics }, isResultUrl) => ({
    songs: entriesOf(
      songs,
      2,
      ({ url, seconds }) => isResultUrl(url) && { url, seconds: numberOf(seconds, 600) },
    ),
    missed: isWholeWithin(missed, 1, 2) ? missed : undefined,
    lyrics: lyricsOf(lyrics),
  }),
  scratch: ({ plan, pauses, tempo, check, questions, feels }) => ({
    plan: Array.isArray(asRecord(plan)?.scenes) ? (plan as Told) : undefined,
    pauses: flagOf(pauses),
    tempo: isWithin(tempo, 0.5, 2) ? tempo : undefined,
    check: checkOf(check),
    questions: firstOf(questions, 3),
    feels: firstOf(feels, 4),
  }),
};

/** Reads a job. `kind` is that of the request, and unknown when only the job's state was requested. */
export function pickJob(body: unknown, isResultUrl: IsResultUrl, kind?: AiKind): AiJob | null {
  const told = asRecord(body) ?? {};
  const { jobId, status, reason } = told;
  if (!isJobId(jobId)) return null;
  if (status === 'queued' || status === 'running') return { jobId, status };
  if (status === 'failed' || status === 'refunded')
    return { jobId, status, reason: isOneOf(AI_FAIL_REASONS, reason) ? reason : 'upstream' };
  if (status !== 'done') return null;
  return {
    jobId,
    status,
    url: isText(told.url) ? told.url : undefined,
    lines: dubbedLinesOf(told.lines, isResultUrl),
    seconds: numberOf(told.seconds, HOUR_SECONDS),
    provider: providerOf(told.provider),
    keyMissed: told.keyMissed === true || undefined,
    ...(kind && FIELDS_OF_KIND[kind]?.(told, isResultUrl)),
  };
}

export function pickComments(body: unknown): AiComment[] | null {
  const { comments, lines } = asRecord(body) ?? {};
  // Older servers call this field `lines`.
  const picked = entriesOf<AiComment>(Array.isArray(comments) ? comments : lines, 9, (told) => {
    const text = textOf(told.text).trim().slice(0, 200);
    const likes = typeof told.likes === 'number' ? decimalText(told.likes) : textOf(told.likes);
    return text !== '' && { nick: textOf(told.nick).trim().slice(0, 40), text, likes: likes.slice(0, 12) };
  });
  return picked?.length ? picked : null;
}

interface Failure {
  reason: string;
  limit?: string;
  isComing?: true;
}

/** `reason` decides what becomes of the request, for which a limit is like a busy server. The user is told the limit. */
export const reasonForUser = ({ reason, limit }: Failure) => limit ?? reason;

/** The same for a result that is fetched without another press. With "late", it may still come. */
export const reasonOrLate = (failure: Failure) => (failure.isComing ? 'late' : reasonForUser(failure));

export function reasonOf(status: number, body: unknown): string {
  const error = asRecord(body)?.error;
  return isOneOf(AI_FAIL_REASONS, error) ? error : (REASON_OF_STATUS[status] ?? 'upstream');
}
