// The records for feedback and the rules for their texts. Page and core use the same checks.
import { asRecord } from '#shared/record.ts';

/**
 * The kinds a user can choose for a message. "crash" and "rating" are left out on purpose of this
 * list's checks, so `pickFeedbackPayload` refuses them.
 */
export const FEEDBACK_KINDS = ['problem', 'idea', 'question'] as const;
export type FeedbackKind = (typeof FEEDBACK_KINDS)[number];
export const KIND_SUBJECT: Record<FeedbackKind, string> = {
  problem: '안 돼요',
  idea: '이랬으면 해요',
  question: '궁금해요',
};

const FEEDBACK_PLATFORMS = ['darwin', 'win32', 'linux', 'other'] as const;
/**
 * A crash report's text must begin with one of these, so code that writes such a text has to use
 * the same heads.
 */
export const FEEDBACK_CRASH_HEADS = ['[앱이 갑자기 닫힘 알림]', '[앱 오류 알림]'] as const;
const RATING_CHIPS = ['easy', 'good-result', 'fast', 'hard', 'weak-result', 'slow', 'price'] as const;
/**
 * Ordered from few to many, because `madeBucketOf` picks an entry by its index.
 */
const RATING_MADE_BUCKETS = ['1', '2-5', '6-20', '21-50', '51+'] as const;
export const GUIDE_VOTE_REASONS = ['hard', 'differs', 'missing', 'other'] as const;

// The shortest message, in code points.
export const FEEDBACK_TEXT_MIN = 5;
/**
 * In code points, for messages and replies alike.
 */
export const FEEDBACK_TEXT_MAX = 2000;
const FEEDBACK_CRASH_TEXT_MAX = 600;
export const RATING_NOTE_MAX = 300;
/** The longest diagnostic text, in UTF-16 units. */
export const FEEDBACK_DIAG_MAX = 32_768;
export const FEEDBACK_VOTES_MAX = 50;

/**
 * The limit of 40 leaves room for the 36 characters plus "-dev" that `feedbackAppVersion` can
 * produce.
 */
const VERSION = /^[A-Za-z0-9.+-]{1,40}$/;
const ARTICLE_ID = /^[A-Za-z0-9-]{1,64}$/;
const RATING_EDITION = /^[a-z]{1,16}$/;
const TICKET = /^[A-Za-z0-9-]{8,64}$/;
/**
 * Allows just hex digits and hyphens, so the client can put a matching id into a query string
 * without encoding it.
 */
const INQUIRY_ID_RE = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;
const ADDRESS = /^[^\s@<>"',;]{1,64}@(?:[A-Za-z0-9-]+\.)+[A-Za-z]{2,24}$/;
/** Matches control characters other than tab and line feed, and incomplete surrogate pairs. */
const UNFIT = /[^\t\n -~\u0080-\u{10ffff}]|\p{Surrogate}/u;

export type RatingChip = (typeof RATING_CHIPS)[number];

export interface GuideVote {
  article: string;
  helpful: boolean;
  /**
   * Allowed only when `helpful` is false.
   */
  reason?: (typeof GUIDE_VOTE_REASONS)[number];
  at: string;
}

interface UsageRating {
  score: number;
  chips: RatingChip[];
  edition: string;
  made: (typeof RATING_MADE_BUCKETS)[number];
}

/**
 * Has no `edition`: the caller of `pickRatingPayload` supplies it, and one sent by the page makes
 * the payload invalid.
 */
export interface RatingPayload extends Pick<UsageRating, 'score' | 'made'> {
  chips?: RatingChip[];
  note?: string;
}

/**
 * `Vote` is `unknown` as long as the votes haven't been checked one by one.
 */
export interface FeedbackPayload<Vote = GuideVote> {
  kind: FeedbackKind;
  text: string;
  /** Identifies the diagnostic text to include, by its preview. The page never sends the text itself. */
  diagTicket?: string;
  votes?: Vote[];
}

/**
 * `diag` and `votes` belong to the user's own kinds and `rating` to "rating"; a crash report has
 * none of them.
 */
export interface FeedbackRequest {
  kind: FeedbackKind | 'crash' | 'rating';
  text: string;
  appVersion: string;
  platform: (typeof FEEDBACK_PLATFORMS)[number];
  diag?: string;
  votes?: GuideVote[];
  rating?: UsageRating;
}

/**
 * Compares without conversion, so the string "5" isn't one of the numbers 1 to 5.
 */
export const isOneOf = <Word>(words: readonly Word[], value: unknown): value is Word =>
  words.includes(value as Word);
/**
 * `form` must not have the flag g or y, because `test` would then continue from the previous match
 * and give changing results.
 */
const hasForm = (form: RegExp, value: unknown): value is string =>
  typeof value === 'string' && form.test(value);

/** The record if it has only these fields; null otherwise. */
function withOnly(input: unknown, fields: readonly string[]): Record<string, unknown> | null {
  const record = asRecord(input);
  return record && Object.keys(record).every((field) => fields.includes(field)) ? record : null;
}

export const isInquiryId = (value: unknown) => hasForm(INQUIRY_ID_RE, value);
export const isEmailAddress = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= 254 && ADDRESS.test(value);
/**
 * The fallback has a valid form itself, so an odd version doesn't get the whole request refused.
 */
export const fitVersion = (value: unknown) => (hasForm(VERSION, value) ? value : '0.0.0');
export const foldPlatform = (value: unknown) => (isOneOf(FEEDBACK_PLATFORMS, value) ? value : 'other');

/** The version for feedback. During development it ends in "-dev". */
export const feedbackAppVersion = ({ packaged, version }: { packaged: boolean; version: string }) =>
  packaged ? fitVersion(version) : `${fitVersion(version).slice(0, 36)}-dev`;

/**
 * Counts the limits that `count` exceeds and uses that as the index. 5 exceeds only 1 and gives
 * "2-5"; 6 exceeds 1 and 5 and gives "6-20"; 51 exceeds all four and gives "51+". 0 falls into
 * "1".
 */
export const madeBucketOf = (count: number) =>
  RATING_MADE_BUCKETS[[1, 5, 20, 50].filter((most) => count > most).length]!;

/**
 * Returns the cleaned text, or null if it doesn't fit; it never cuts a text to size. `min` and
 * `max` count code points after trimming, so an emoji outside the basic plane counts as 1, not 2.
 */
export function normalizeText(value: unknown, min: number, max: number): string | null {
  if (typeof value !== 'string') return null;
  // Must come before the check with UNFIT, which matches a carriage return and would refuse text
  // with Windows line ends.
  const text = value.replace(/\r\n?/g, '\n').trim();
  const { length } = Array.from(text);
  return UNFIT.test(text) || length < min || length > max ? null : text;
}

export const normalizeFeedbackText = (value: unknown) =>
  normalizeText(value, FEEDBACK_TEXT_MIN, FEEDBACK_TEXT_MAX);
export const normalizeInquiryReply = (value: unknown) => normalizeText(value, 1, FEEDBACK_TEXT_MAX);
/**
 * A missing note becomes an empty one, which is valid, but null is refused. Line breaks and tabs
 * are folded into single spaces before the length is checked.
 */
const normalizeRatingNote = (value: unknown = '') =>
  typeof value === 'string' ? normalizeText(value.replace(/[\r\n\t]+/g, ' '), 0, RATING_NOTE_MAX) : null;

export function isGuideVote(value: unknown): value is GuideVote {
  // If the value isn't a record or has an extra field, all four become undefined and the first
  // check fails.
  const { article, helpful, reason, at } = withOnly(value, ['article', 'helpful', 'reason', 'at']) ?? {};
  return (
    hasForm(ARTICLE_ID, article) &&
    typeof helpful === 'boolean' &&
    typeof at === 'string' &&
    !Number.isNaN(Date.parse(at)) &&
    (reason === undefined || (!helpful && isOneOf(GUIDE_VOTE_REASONS, reason)))
  );
}

function pickUsageRating(input: unknown): UsageRating | null {
  const { score, chips, edition, made } = withOnly(input, ['score', 'chips', 'edition', 'made']) ?? {};
  // A set drops duplicates, so a smaller size means that a chip was given twice. An empty list is
  // fine.
  if (!isOneOf([1, 2, 3, 4, 5], score) || !Array.isArray(chips) || new Set(chips).size < chips.length)
    return null;
  if (!chips.every((chip) => isOneOf(RATING_CHIPS, chip))) return null;
  if (!hasForm(RATING_EDITION, edition) || !isOneOf(RATING_MADE_BUCKETS, made)) return null;
  return { score, chips: [...chips], edition, made };
}

const isCrashText = (text: string) =>
  FEEDBACK_CRASH_HEADS.some((head) => text.startsWith(head)) &&
  Array.from(text).length <= FEEDBACK_CRASH_TEXT_MAX;

/** Checks a complete request. One invalid or unexpected field makes it null. */
export function pickFeedbackRequest(input: unknown): FeedbackRequest | null {
  // `rest` holds whatever is left over, and each kind below checks it against its own list of
  // fields. That is how an unexpected field is noticed.
  const { kind, text: typed, appVersion, platform, ...rest } = asRecord(input) ?? {};
  if (!hasForm(VERSION, appVersion) || !isOneOf(FEEDBACK_PLATFORMS, platform)) return null;
  // A crash text passes the rules for messages here and must also meet the stricter ones of
  // `isCrashText`.
  const text = kind === 'rating' ? normalizeRatingNote(typed) : normalizeFeedbackText(typed);
  if (text === null) return null;

  if (kind === 'rating') {
    const rating = pickUsageRating(withOnly(rest, ['rating'])?.rating);
    return rating && { kind, text, appVersion, platform, rating };
  }
  if (kind === 'crash')
    return withOnly(rest, []) && isCrashText(text) ? { kind, text, appVersion, platform } : null;
  if (!isOneOf(FEEDBACK_KINDS, kind) || !withOnly(rest, ['diag', 'votes'])) return null;
  const { diag = '', votes = [] } = rest;
  // Looser than the rule for messages: other control characters may stay, and the length is in
  // UTF-16 units. With the flag u, only unpaired surrogates match.
  if (typeof diag !== 'string' || diag.length > FEEDBACK_DIAG_MAX || /[\0\p{Surrogate}]/u.test(diag))
    return null;
  if (!Array.isArray(votes) || votes.length > FEEDBACK_VOTES_MAX || !votes.every(isGuideVote)) return null;
  // An empty `diag` or `votes` is left out of the request altogether, as spreading an empty string
  // or false adds no field.
  return { kind, text, appVersion, platform, ...(diag && { diag }), ...(votes.length > 0 && { votes }) };
}

/**
 * Reads the page's part of a request. Fields that the core sets itself are dropped. Text and votes are checked later
 * with the complete request.
 */
export function pickFeedbackPayload(input: unknown): FeedbackPayload<unknown> | null {
  const payload = asRecord(input) ?? {};
  const { kind, text } = payload;
  // Null counts as missing, here and for the votes.
  const diagTicket = payload.diagTicket ?? undefined;
  const votes = payload.votes ?? [];
  if (!isOneOf(FEEDBACK_KINDS, kind) || typeof text !== 'string' || !Array.isArray(votes)) return null;
  if (diagTicket !== undefined && !hasForm(TICKET, diagTicket)) return null;
  return { kind, text, diagTicket, votes: votes.length > 0 ? votes : undefined };
}

export function pickRatingPayload(
  input: unknown,
  edition: string,
): { rating: UsageRating; note: string } | null {
  const { score, chips = [], note: typed, made } = withOnly(input, ['score', 'chips', 'note', 'made']) ?? {};
  const rating = pickUsageRating({ score, chips, edition, made });
  const note = normalizeRatingNote(typed);
  // Compared with null because an empty note is valid but falsy.
  return rating && note !== null ? { rating, note } : null;
}
