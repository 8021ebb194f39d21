/** Checks review links and their comments from the server. */
import { asRecord, isText, listOf } from '#shared/record.ts';
import { isUuid } from '#shared/uuid.ts';
import { isCount, isOneOf, isTime } from '../fetched-fields.ts';

const SHARE_DAYS = [1, 7, 30];
const SHARE_MAX_BYTES = 300 * 1024 * 1024;
export const PASSWORD_MIN = 4;
export const PASSWORD_MAX = 32;
const LINK_STATES = ['live', 'stopped', 'expired', 'hidden'] as const;

export type ShareLink = NonNullable<ReturnType<typeof pickShare>>;
export type ShareComment = NonNullable<ReturnType<typeof pickComment>>;
export type ShareFeatures = NonNullable<ReturnType<typeof pickShareFeatures>>;

export const isShareId = (value: unknown): value is string => isText(value) && /^[\w-]{16}$/.test(value);
export const isPassword = (value: unknown): value is string =>
  isText(value) && value.length >= PASSWORD_MIN && value.length <= PASSWORD_MAX;

const wholeUpTo = (value: unknown, max: number) => (isCount(value) && value <= max ? Math.floor(value) : 0);

export function pickShare(value: unknown) {
  const row = asRecord(value) ?? {};
  const { id, title, url, state, createdAt, expiresAt, lastViewedAt } = row;
  if (!isShareId(id) || !isText(url) || url.length > 500 || !/^https?:\/\//.test(url)) return null;
  if (!isOneOf(LINK_STATES, state) || !isTime(createdAt) || !isTime(expiresAt)) return null;
  return {
    id,
    title: isText(title) ? title.slice(0, 400) : '',
    url,
    state,
    createdAt,
    expiresAt,
    hasPassword: row.hasPassword === true,
    allowDownload: row.allowDownload === true,
    allowComments: row.allowComments === true,
    views: wholeUpTo(row.views, 1e9),
    lastViewedAt: isTime(lastViewedAt) ? lastViewedAt : null,
    comments: wholeUpTo(row.comments, 1e6),
    newComments: wholeUpTo(row.newComments, 1e6),
  };
}

export function pickComment(value: unknown) {
  const { id, at, name, text, createdAt } = asRecord(value) ?? {};
  if (!isUuid(id) || !isCount(at) || at > 360_000 || !isText(text) || !isTime(createdAt)) return null;
  return {
    id,
    /** The position in the video, in tenths of a second. */
    at,
    name: isText(name) && name.trim() ? name.slice(0, 40) : null,
    text: text.slice(0, 600),
    createdAt,
  };
}

/** Null when the server offers no lifetime that this version knows. */
export function pickShareFeatures(value: unknown) {
  const { days: offered, maxBytes } = asRecord(value) ?? {};
  const days = SHARE_DAYS.filter((each) => listOf(offered).includes(each));
  const isUsable = isCount(maxBytes) && maxBytes >= 1 && maxBytes <= SHARE_MAX_BYTES;
  return days.length > 0 ? { days, maxBytes: isUsable ? maxBytes : SHARE_MAX_BYTES } : null;
}
