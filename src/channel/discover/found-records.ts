/** Checks found videos and channels for the page, and computes the rates by which they are compared. */
import { asRecord, isText } from '#shared/record.ts';
import {
  CHANNEL_TITLE_MAX,
  DAY_MS,
  isCount,
  isCountOrNull,
  isVideoId,
  VIDEO_TITLE_MAX,
} from '../fetched-fields.ts';

export interface VideoRow {
  id: string;
  title: string;
  channelTitle: string;
  publishedAt: string;
  views: number | null;
  seconds?: number;
  subscribers?: number | null;
  likes?: number | null;
  comments?: number | null;
}

export interface ChannelRow {
  id: string;
  title: string;
  /** Null when the channel hides the number. */
  subscribers: number | null;
  viewCount: number;
  videoCount: number;
  publishedAt: string;
}

/**
 * The length in seconds may be missing, but must otherwise be a whole number. Subscribers, likes
 * and comments may be missing or null. The date is only checked to be text, so `videoRates` must
 * cope with an unreadable one.
 */
export function isVideoRow(value: unknown): value is VideoRow {
  const { id, title, channelTitle, publishedAt, views, seconds = 0, ...more } = asRecord(value) ?? {};
  return (
    isVideoId(id) &&
    isText(title) &&
    title.length <= VIDEO_TITLE_MAX &&
    isText(channelTitle) &&
    channelTitle.length <= CHANNEL_TITLE_MAX &&
    isText(publishedAt) &&
    isCountOrNull(views) &&
    isCount(seconds) &&
    Number.isSafeInteger(seconds) &&
    [more.subscribers, more.likes, more.comments].every((count) => isCountOrNull(count ?? null))
  );
}

/**
 * Leaves out the date, so that figures without one can be checked too. `isChannelRow` adds that
 * check.
 */
export function isChannelFigures(value: unknown): value is Omit<ChannelRow, 'publishedAt'> {
  const { id, title, subscribers, viewCount, videoCount } = asRecord(value) ?? {};
  return (
    isText(id) && isText(title) && isCountOrNull(subscribers) && isCount(viewCount) && isCount(videoCount)
  );
}

export const isChannelRow = (value: unknown): value is ChannelRow =>
  isChannelFigures(value) && isText(asRecord(value)?.publishedAt);

/**
 * Null when a number is unknown or the divisor is 0, so no rate becomes infinite.
 */
const ratio = (part: number | null | undefined, whole: number | null | undefined) =>
  isCount(part) && whole ? part / whole : null;
/**
 * Null and 0 pass through unchanged.
 */
const rounded = (value: number | null) => value && Math.round(value);
/**
 * Returns fractions of days, negative for a future time and NaN for an unreadable one.
 */
const daysSince = (time: string, nowMs: number) => (nowMs - Date.parse(time)) / DAY_MS;

/**
 * The daily rate needs at least one full day, since 500 views in the first hour would otherwise
 * count as 12,000 a day. After 2.5 days, 900 views give 360. An unreadable date also gives null,
 * because NaN fails the comparison. The other rates are plain fractions: 50 likes for 1,000 views
 * give 0.05.
 */
export function videoRates({ views, publishedAt, subscribers, likes, comments }: VideoRow, nowMs: number) {
  const days = daysSince(publishedAt, nowMs);
  return {
    perDay: days >= 1 ? rounded(ratio(views, days)) : null,
    subRatio: ratio(views, subscribers),
    likeRate: ratio(likes, views),
    commentRate: ratio(comments, views),
  };
}

/**
 * 1,000 views of 3 videos give an average of 333. The age is rounded down, so 2.9 days count as 2,
 * and a future or unreadable date gives 0.
 */
export function channelRates({ viewCount, videoCount, subscribers, publishedAt }: ChannelRow, nowMs: number) {
  const days = daysSince(publishedAt, nowMs);
  return {
    avgViews: rounded(ratio(viewCount, videoCount)),
    viewsPerSub: ratio(viewCount, subscribers),
    ageDays: days > 0 ? Math.floor(days) : 0,
  };
}
