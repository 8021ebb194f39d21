/** Turns the publish form into one request for each video and account, and explains why it can't be sent yet. */
import type { SocialPlatform } from '#shared/limits.ts';
import {
  POST_LIMITS,
  type PostTexts,
  type Privacy,
  type PublishRequest,
  SCHEDULE_LEAD_MS,
  type SocialAccount,
} from '#shared/social.ts';
import { addDays, isAhead } from './calendar-days.ts';
import { type PlatformFit, parseTags, platformFit, takenTags } from './platform-fit.ts';
import { allowedOptions, type CreatorInfo, type TikTokBlock, type TikTokOptions } from './tiktok-review.ts';
import { stripChapters } from './youtube-chapters.ts';

/** Hours of the day that usually get many viewers: lunch, the way home and the evening. */
const BEST_HOURS = [12, 18, 21];
const LEVELS = ['ok', 'notice', 'over'];

export interface OwnText {
  description: string;
  tagText: string;
}

interface PublishVideo extends Partial<OwnText> {
  filePath: string;
  title: string;
  /** Credits that must be part of the post. */
  credit?: string;
  chapters?: string;
}

export type Spread = 'together' | 'best' | 'weekdays' | 'daily';

export interface PublishForm extends OwnText {
  privacy: Privacy;
  agreed: boolean;
  later: boolean;
  /** The local time, in the form of a date and time field. */
  scheduledAt: string;
  spread: Spread;
  /** Texts for single platforms, which replace the shared text. */
  own: Partial<Record<SocialPlatform, OwnText>>;
  tiktok: TikTokOptions;
}

export interface FormFacts {
  serverCheck: 'loading' | 'unknown' | 'done';
  hasAccount: boolean;
  hasTitles: boolean;
  tooLong: boolean;
  textOver: boolean;
  tiktokBlock: TikTokBlock | null;
}

export function uploadBlock(form: PublishForm, facts: FormFacts, now: number) {
  if (facts.serverCheck !== 'done') return `server-${facts.serverCheck}` as const;
  if (!facts.hasAccount) return 'no-account';
  if (!facts.hasTitles) return 'no-title';
  if (!form.agreed) return 'not-agreed';
  if (facts.tooLong) return 'too-long';
  if (facts.textOver) return 'text-over';
  if (facts.tiktokBlock) return facts.tiktokBlock;
  return form.later && !isAhead(form.scheduledAt, now, SCHEDULE_LEAD_MS) ? 'no-time' : null;
}

export type UploadBlock = NonNullable<ReturnType<typeof uploadBlock>>;

const paragraphs = (...parts: (string | undefined)[]) => parts.filter((part) => part?.trim()).join('\n\n');

function textsFor(platform: SocialPlatform, video: PublishVideo, form: PublishForm): PostTexts {
  const own = form.own[platform];
  const bare = stripChapters(video.description ?? form.description, video.chapters);
  const written = own?.description ?? (platform === 'youtube' ? paragraphs(video.chapters, bare) : bare);
  const missing = video.credit?.split('\n').filter((line) => !written.includes(line));
  return {
    title: video.title.trim(),
    description: paragraphs(written, missing?.join('\n')),
    tags: parseTags(own?.tagText ?? video.tagText ?? form.tagText),
  };
}

/** For each platform, the result of the video that fits worst. */
export function batchFit(
  platforms: readonly SocialPlatform[],
  videos: readonly PublishVideo[],
  form: PublishForm,
) {
  const weight = ({ level, used }: PlatformFit) =>
    LEVELS.indexOf(level) * POST_LIMITS.description * 10 + used;
  return platforms.flatMap((platform) => {
    const fits = videos.map((video) => platformFit(platform, textsFor(platform, video, form)));
    return fits.sort((one, other) => weight(other) - weight(one))[0] ?? [];
  });
}

const isWeekend = (date: Date) => date.getDay() % 6 === 0;

function nextTime(time: Date, spread: Spread): Date {
  if (spread === 'together') return time;
  let next = addDays(time, 1);
  while (spread === 'weekdays' && isWeekend(next)) next = addDays(next, 1);
  if (spread !== 'best') return next;
  const hour = BEST_HOURS.find((best) => best > time.getHours());
  next = hour === undefined ? next : new Date(time);
  next.setHours(hour ?? BEST_HOURS[0]!, 0, 0, 0);
  return next;
}

/** The publishing time of each video. Empty when they are published at once. */
export function postTimes({ later, scheduledAt, spread }: PublishForm, count: number): Date[] {
  const base = new Date(scheduledAt);
  if (!later || Number.isNaN(base.getTime())) return [];
  const times = [count > 1 && spread === 'weekdays' && isWeekend(base) ? nextTime(base, spread) : base];
  while (times.length < count) times.push(nextTime(times.at(-1)!, spread));
  return times;
}

/**
 * The requests for all videos. `item` is the video's position. A video without a title is skipped, but its time stays
 * reserved.
 */
export function batchPayloads(
  videos: readonly PublishVideo[],
  form: PublishForm,
  accounts: readonly SocialAccount[],
  tiktokInfo: CreatorInfo | null,
): { item: number; payload: PublishRequest }[] {
  const times = postTimes(form, videos.length);
  const tiktok = tiktokInfo ? allowedOptions(form.tiktok, tiktokInfo) : form.tiktok;
  return videos.flatMap((video, item) =>
    (video.title.trim() ? accounts : []).map(({ id, platform }) => {
      const texts = textsFor(platform, video, form);
      return {
        item,
        payload: {
          filePath: video.filePath,
          platform,
          accountId: id,
          ...texts,
          tags: takenTags(platform, texts.tags),
          // TikTok's visibility is one of its own options, so this field has a fixed value.
          privacy: platform === 'tiktok' ? 'private' : form.privacy,
          scheduledAt: times[item]?.toISOString(),
          options: platform === 'tiktok' && Object.keys(tiktok).length > 0 ? tiktok : undefined,
        },
      };
    }),
  );
}
