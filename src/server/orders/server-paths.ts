/**
 * Every path of our server, and what a request to it costs. A path that isn't listed here can't be called, so whoever
 * adds one has to decide whether the user pays for it.
 */
import { asRecord, listOf } from '#shared/record.ts';
import type { OrderName, UsageKind, UsageRow } from '../requests.ts';
import { jobName, namedAfterLines, orderName } from './order-names.ts';

/**
 * How an order survives. The server repeats a lost answer to each for a day.
 * - by id: the request names itself by its `requestId`, and the result is fetched with it.
 * - by answer: the answer is the result, and is kept here until a page has received it. The request names itself by a
 *   header, which an older server ignores.
 * - by caller: the same, but the caller stores each answer itself. One that comes after he has left is kept here for him.
 */
export type Survival = 'by id' | 'by answer' | 'by caller';

type Fields = Readonly<Record<string, unknown>>;

/** What an order adds to the list of the user's AI uses. */
export type Usage = Omit<UsageRow, 'at'>;

export interface Cost {
  survives: Survival;
  /** Whether a successful answer is the whole result. Others name a job, or files that must still be downloaded. */
  isWhole(answer: Fields): boolean;
  /** What tells one wish from another. Without it, that is the whole request. */
  wishOf?(request: Fields): unknown;
  /**
   * The milliseconds after which an answer has usually come. A request that was stopped and takes longer hangs, so the
   * same wish waits no longer for it.
   */
  usualMs?: number;
  /** Null for a request that isn't listed. Speech is listed by its length, which only its maker knows. */
  usageOf?(request: Fields): Usage | null;
  /**
   * Names the order for its user, who hears of it when its result can't be fetched any more. Without a name he doesn't,
   * because it was free, he hasn't asked for it himself, or it is made again by itself.
   */
  nameOf?(request: Fields, place: unknown): OrderName | null;
  /** The request names itself by its `requestId`, and no feature fetches its result, which is a text. */
  isText?: true;
  /** For how many milliseconds the answer tells how things stand. Without it, the answer doesn't become outdated. */
  trueMs?: number;
}

/** Returns null for a request that only asks, uploads or confirms something. */
type CostOf = (json: Fields) => Cost | null;

const FREE = () => null;
const always = () => true;
const DAY_MS = 24 * 60 * 60_000;
const WRITTEN: Cost = { survives: 'by answer', isWhole: always };
const oneUse = (kind: UsageKind): Usage => ({ kind, amount: 1, unit: 'count' });
const TRANSLATION: Cost = {
  ...WRITTEN,
  nameOf: namedAfterLines('translate', 'lines'),
  usageOf({ lines }) {
    const texts = listOf(lines).map((line) => String(asRecord(line)?.text ?? ''));
    return { kind: 'translate', amount: texts.join('').length, unit: 'chars' };
  },
};
const CHANNEL_PLAN: Cost = {
  ...WRITTEN,
  usageOf: () => oneUse('channel-plan'),
  nameOf: ({ seed }) => orderName('channel-plan', seed),
};
const PICTURE: Cost = {
  ...WRITTEN,
  nameOf: ({ title }) => orderName('thumbnail', title),
};
const byId = (isWhole: (answer: Fields) => boolean): Cost => ({ survives: 'by id', isWhole });
/** Fields of a finished job that name files. */
const FILES = ['url', 'songs', 'thumbs', 'lines'];
const JOB: Cost = {
  ...byId(
    ({ jobId, status, ...result }) =>
      typeof jobId === 'string' && status === 'done' && !FILES.some((field) => result[field] !== undefined),
  ),
  nameOf: jobName,
};
const COMMENTS: Cost = {
  ...byId(always),
  isText: true,
  nameOf: ({ text }) => orderName('comments', text),
};
/**
 * What is asked about a transcript, without the times of its lines and the ranges that follow from them. The application
 * itself improves these times, and the wish stays the same.
 */
const spokenWish = ({ genreSpots: _, focusRanges: __, ...request }: Fields) =>
  JSON.stringify(request, (_key, value) => {
    const line = asRecord(value);
    return typeof line?.text === 'string'
      ? { ...line, start: undefined, end: undefined, at: undefined }
      : value;
  });
/** Text that is written ahead doesn't count towards the user's limit, nor does help. */
const isFree = ({ kind, prefill }: Fields) => Boolean(prefill) || kind === 'help';
const ABOUT_SPEECH: Cost = {
  ...WRITTEN,
  wishOf: spokenWish,
  usageOf: (request) => (isFree(request) ? null : oneUse('copy')),
  nameOf: (request) => (isFree(request) ? null : orderName('copy', request.text)),
};
/** The application itself leaves out the tracks that the clip has had, and forgets them when it is closed. */
const MUSIC_CHOICE: Cost = { ...ABOUT_SPEECH, wishOf: ({ tracks: _, ...request }) => spokenWish(request) };
const SCENES: Cost = {
  ...WRITTEN,
  wishOf: spokenWish,
  usageOf: () => oneUse('recommend'),
  // An automatic draft asks for scenes without a place.
  nameOf: (request, place) => (place ? namedAfterLines('recommend', 'sentences')(request) : null),
};
const SAID: Cost = { ...WRITTEN, nameOf: ({ text }) => orderName('say', text) };
/** Long sentences are divided at their pauses, so better times also divide them elsewhere. */
const LONG_CUT: Cost = {
  ...SCENES,
  usageOf: () => oneUse('longform'),
  nameOf: namedAfterLines('longform', 'sentences'),
  wishOf: ({ sentences, ...request }) => [
    request,
    listOf(sentences)
      .map((line) => asRecord(line)?.text)
      .join(' '),
  ],
};
/** The stories in a sermon from which dramas can be made. */
const STORIES: Cost = {
  ...byId(({ picks, only }) => Boolean(picks ?? only)),
  isText: true,
  nameOf: ({ sermon }) => orderName('drama', asRecord(sermon)?.title),
  wishOf: spokenWish,
};
const LYRICS: Cost = {
  ...WRITTEN,
  nameOf: ({ lines }) => orderName('lyric-times', listOf(lines)[0]),
};
const LOOK: Cost = { ...WRITTEN, usageOf: () => oneUse('design'), nameOf: () => orderName('design') };
/** The figures of a channel change from day to day. */
const FIGURES: Cost = {
  ...WRITTEN,
  usageOf: () => oneUse('channel'),
  nameOf: ({ channel }) => orderName('channel', channel),
  trueMs: 2 * DAY_MS,
};
const SPOKEN: Cost = { survives: 'by caller', isWhole: always };
/** A minute of speech. */
const HEARING: Cost = { ...SPOKEN, usualMs: 30_000 };
/**
 * One consent gives one voice, even if the speech for it was recorded again. A repeated request is answered without the
 * voice, which must then be found in the list.
 */
const VOICE: Cost = { ...byId(({ voice }) => Boolean(voice)), wishOf: ({ consentTicket }) => consentTicket };

export const SERVER_PATHS = {
  '/api/account': FREE,
  '/api/account-delete': FREE,
  '/api/app/hello': FREE,
  '/api/health': FREE,
  '/api/feedback': FREE,

  '/api/transcribe': () => HEARING,
  '/api/recommend': () => SCENES,
  '/api/longform-plan': () => LONG_CUT,
  '/api/say': () => SAID,
  '/api/translate': () => TRANSLATION,
  '/api/copy'({ kind }) {
    if (kind === 'comments') return COMMENTS;
    return kind === 'bgm' ? MUSIC_CHOICE : ABOUT_SPEECH;
  },
  '/api/design-reference': () => LOOK,
  /** A spoken sentence is a file that the caller keeps by what it says. */
  '/api/tts': () => SPOKEN,
  '/api/tts-voices': FREE,
  /** Confirmations, uploads and questions about a job name no kind. */
  '/api/ai-create'({ kind, step }) {
    if (kind === undefined) return null;
    if (kind === 'drama' && step === 'pick') return STORIES;
    if (kind === 'church-thumb') return step === 'bg' ? PICTURE : WRITTEN;
    return JOB;
  },
  '/api/ai-voice': ({ step }) => (step === 'create' ? VOICE : null),

  '/api/channel': ({ resolveOnly }) => (resolveOnly ? null : FIGURES),
  '/api/channel-plan': () => CHANNEL_PLAN,
  '/api/discover': FREE,
  '/api/my-stats': FREE,
  '/api/share': FREE,
  '/api/stock': FREE,
  '/api/upload/intent': FREE,
  '/api/social/accounts': FREE,
  '/api/social/connect': FREE,
  '/api/social/creator-info': FREE,
  '/api/social/disconnect': FREE,
  '/api/social/facebook-pages': FREE,
  '/api/social/jobs': FREE,
  '/api/social/publish': FREE,

  '/api/church/library': FREE,
  '/api/church/lyric-sync': ({ mode }) => (mode === 'fit-upload' ? null : LYRICS),
  '/api/church/profile': FREE,
  '/api/church/sermons': FREE,
} satisfies Record<`/api/${string}`, CostOf>;

type ServerPath = keyof typeof SERVER_PATHS;
/** The paths to which some requests cost something. */
export type PaidPath = {
  [Path in ServerPath]: (typeof SERVER_PATHS)[Path] extends typeof FREE ? never : Path;
}[ServerPath];
/** A path with or without a query, or a file that the server shows to everybody. */
export type ServerAddress = ServerPath | `${ServerPath}?${string}` | `/shared/${string}`;

export function costOf(address: ServerAddress, json: unknown): Cost | null {
  const fields = asRecord(json);
  const cost: CostOf = SERVER_PATHS[address.replace(/\?.*/, '') as ServerPath];
  return fields && cost(fields);
}
