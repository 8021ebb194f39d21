/** The text that each platform gets, and whether it fits there. */
import { graphemesOf } from '#shared/letters.ts';
import type { SocialPlatform } from '#shared/limits.ts';
import { PLATFORM_NAMES, POST_LIMITS, type PostTexts } from '#shared/social.ts';

const bytesOf = (text: string) => new TextEncoder().encode(text).length;
const lettersIn = (text: string) => graphemesOf(text).length;
const unitsOf = (text: string) => text.length;
/** Threads counts an emoji as its bytes. */
const threadsUnitsOf = (text: string) =>
  text.replace(/\p{Extended_Pictographic}/gu, (emoji) => ' '.repeat(bytesOf(emoji))).length;

interface PlatformLimits {
  /** The limits of the text. It must satisfy all of them. */
  text: readonly { measure(text: string): number; limit: number }[];
  hashtags?: number;
  mentions?: number;
  seconds?: number;
}

/**
 * The limits of each platform. Those of Bluesky come from its published rules; the others haven't been checked with the
 * platforms.
 */
export const PLATFORM_LIMITS: Readonly<Record<SocialPlatform, PlatformLimits>> = {
  youtube: { text: [{ measure: bytesOf, limit: 5000 }] },
  instagram: { text: [{ measure: unitsOf, limit: 2200 }], hashtags: 5, mentions: 20, seconds: 900 },
  tiktok: { text: [{ measure: unitsOf, limit: 2200 }], hashtags: 5 },
  facebook: { text: [{ measure: unitsOf, limit: POST_LIMITS.description }] },
  threads: { text: [{ measure: threadsUnitsOf, limit: 500 }], seconds: 300 },
  bluesky: {
    text: [
      { measure: lettersIn, limit: 300 },
      { measure: bytesOf, limit: 3000 },
    ],
    seconds: 180,
  },
};
const HASHTAG = /(?<![\p{L}\p{N}_])#[\p{L}\p{N}_]+/gu;
const MENTION = /(?<![\p{L}\p{N}_])@[\w.]+/gu;

export interface PlatformFit {
  platform: SocialPlatform;
  used: number;
  limit: number;
  /** How many hashtags would be lost if the text were cut to the limit. */
  lostTags: number;
  /** How many of the post's tags the platform doesn't take. */
  droppedTags: number;
  hashtags: number;
  mentions: number;
  badChars: boolean;
  badTitle: boolean;
  level: 'ok' | 'notice' | 'over';
}

/** Reads hashtags from a text such as "#일상 #오늘" or "일상, 오늘". */
export function parseTags(tagText: string): string[] {
  const tags = tagText.split(/[\s,#]+/).map((tag) => tag.slice(0, POST_LIMITS.tag));
  return [...new Set(tags.filter(Boolean))].slice(0, POST_LIMITS.tags);
}

/** The tags that a platform takes: some take only the first ones. */
export const takenTags = (platform: SocialPlatform, tags: readonly string[]) =>
  tags.filter((tag) => tag.trim()).slice(0, PLATFORM_LIMITS[platform].hashtags);

export const tagTextOf = (tags: readonly string[]) => tags.map((tag) => `#${tag}`).join(' ');

/** The post's text with title, description and hashtags. Null for YouTube, which has separate fields for them. */
function postTextFor(platform: SocialPlatform, { title, description, tags }: PostTexts): string | null {
  if (platform === 'youtube') return null;
  const taken = takenTags(platform, tags);
  if (platform !== 'tiktok') return [title, description, tagTextOf(taken)].filter(Boolean).join('\n');
  const tagText = tagTextOf(taken.map((tag) => tag.trim().replace(/^#/, '')));
  return [title.trim(), ...[description.trim(), tagText].filter(Boolean)].join('\n\n');
}

/** The text that the user pastes when uploading by hand. */
export const handTextFor = (platform: SocialPlatform, texts: PostTexts) =>
  postTextFor(platform === 'youtube' ? 'facebook' : platform, texts)!;

export function platformFit(platform: SocialPlatform, texts: PostTexts): PlatformFit {
  const limits = PLATFORM_LIMITS[platform];
  const isYouTube = platform === 'youtube';
  const text = postTextFor(platform, texts) ?? texts.description;
  const { measure, limit } = limits.text.find((rule) => rule.measure(text) > rule.limit) ?? limits.text[0]!;
  const used = measure(text);
  const found = isYouTube ? [] : [...text.matchAll(HASHTAG)];
  const isCutOff = ({ index, 0: tag }: RegExpExecArray) => measure(text.slice(0, index + tag.length)) > limit;
  const tagCount = texts.tags.filter((tag) => tag.trim()).length;
  const fit = {
    platform,
    used,
    limit,
    lostTags: used > limit ? found.filter(isCutOff).length : 0,
    droppedTags: tagCount - takenTags(platform, texts.tags).length,
    hashtags: platform === 'instagram' || platform === 'bluesky' ? found.length : 0,
    mentions: platform === 'instagram' ? [...text.matchAll(MENTION)].length : 0,
    badChars: isYouTube && /[<>]/.test(text),
    badTitle: isYouTube && /[<>]/.test(texts.title),
  };
  const hasTooMany =
    fit.hashtags > (limits.hashtags ?? fit.hashtags) || fit.mentions > (limits.mentions ?? 0);
  if (used > limit || hasTooMany || fit.badChars || fit.badTitle) return { ...fit, level: 'over' };
  return { ...fit, level: fit.droppedTags > 0 ? 'notice' : 'ok' };
}

/** A message about what doesn't fit. Empty when the text fits. */
export function fitLine(fit: PlatformFit): string {
  const name = PLATFORM_NAMES[fit.platform];
  const { hashtags, mentions } = PLATFORM_LIMITS[fit.platform];
  if (fit.badChars || fit.badTitle) return `${name} < > 못 씀`;
  if (hashtags && fit.hashtags > hashtags) return `${name} 해시태그 ${fit.hashtags}/${hashtags}`;
  if (mentions && fit.mentions > mentions) return `${name} @ ${fit.mentions}/${mentions}`;
  if (fit.used > fit.limit)
    return `${name} ${fit.used}/${fit.limit}${fit.lostTags > 0 ? ` · 태그 ${fit.lostTags}개 잘림` : ''}`;
  return fit.droppedTags > 0 ? `${name} 태그 ${hashtags}개만` : '';
}

export const fitHelp = ({ level }: PlatformFit) =>
  level === 'over' ? '이대로는 올릴 수 없어요. 글을 고쳐 주세요' : '앞에 있는 태그만 올라가요';
