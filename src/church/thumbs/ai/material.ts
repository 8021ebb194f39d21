// Reads a sermon link's information and captions, and chooses times for stills.
import type { VideoInfo } from '#projects/downloads/yt-dlp.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import { asRecord, textOf } from '#shared/record.ts';
import { AUTOMATIC_KOREAN, type CaptionPlan } from '../../sermon/link-captions.ts';
import { isMoment } from '../field-checks.ts';
import type { SermonLinkMeta, SermonSpan } from '../requests.ts';
import { oneLine } from '../thumb-limits.ts';

const DESCRIPTION_MAX = 5000;
const CAPTIONS_MAX = 40_000;
const [FRAMES_MIN, FRAMES_MAX] = [8, 48];
/** Seconds at each end of a sermon that are skipped, because they contain greetings and songs. */
const FRAMES_EDGE = 30;

export const isWebLink = (text: string) => /^https?:\/\//i.test(text);

export function metaOf(url: string, info: VideoInfo): SermonLinkMeta {
  return {
    url,
    title: textOf(info.title),
    channel: textOf(info.channel) || textOf(info.uploader),
    description: textOf(info.description).slice(0, DESCRIPTION_MAX),
    uploadDate: /^(\d{4})(\d\d)(\d\d)$/.exec(textOf(info.upload_date))?.slice(1).join('-') ?? '',
    durationSeconds: isMoment(info.duration) ? info.duration : 0,
    thumbnail: isWebLink(textOf(info.thumbnail)) ? textOf(info.thumbnail) : '',
  };
}

/**
 * After "ko" the name must end or go on with - or _, so ko and ko-KR pass but kok, another
 * language, doesn't.
 */
const koreanNames = (tracks: unknown) =>
  Object.keys(asRecord(tracks) ?? {}).filter((name) => /^ko($|[-_])/i.test(name));

/** Prefers captions uploaded by a person to automatic ones. */
export function captionPlan(info: VideoInfo): CaptionPlan | null {
  const uploaded = koreanNames(info.subtitles).sort((one, other) => one.localeCompare(other));
  if (uploaded.length > 0) return { option: '--write-subs', languages: uploaded };
  const hasAutomatic = koreanNames(info.automatic_captions).length > 0;
  return hasAutomatic ? AUTOMATIC_KOREAN : null;
}

export function captionText(
  events: readonly { startSeconds: number; text: string }[],
  range: SermonSpan | null,
): string | null {
  // The start is included and the end isn't. Without a range, the whole video counts.
  const { start = 0, end = Number.POSITIVE_INFINITY } = range ?? {};
  const lines = events
    .filter(({ startSeconds }) => startSeconds >= start && startSeconds < end)
    .map(({ text }) => oneLine(text))
    .filter((line) => line && !/^\[[^\]]*\]$/.test(line));
  // The cut can fall between the two halves of a surrogate pair, so a first half left at the end
  // is removed. If no words remain, the result is null, not ''.
  return (
    lines
      .join(' ')
      .slice(0, CAPTIONS_MAX)
      .replace(/[\ud800-\udbff]$/, '') || null
  );
}

export function frameTimes({ start, end }: SermonSpan, count: number): number[] {
  const length = clamp(Math.round(count), FRAMES_MIN, FRAMES_MAX);
  // A span of 60 seconds or less keeps its ends, because skipping 30 at each side would leave
  // nothing.
  const edge = end - start > 2 * FRAMES_EDGE ? FRAMES_EDGE : 0;
  const step = (end - start - 2 * edge) / length;
  // Each still lies in the middle of its step. For 0 to 3600 and 8 stills, the step is (3600 - 60)
  // / 8 = 442.5, so the first is at 30 + 221.25 = 251.25.
  return Array.from({ length }, (_, index) => roundTo(start + edge + step * (index + 0.5), 2));
}
