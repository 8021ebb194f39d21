/** Checks a channel's analysis for the page, and joins its parts. */
import { asRecord, isText, listOf } from '#shared/record.ts';
import { type ChannelRow, isChannelFigures, isVideoRow, type VideoRow } from '../discover/found-records.ts';
import { isCount } from '../fetched-fields.ts';
import type { InsightsPart } from './requests.ts';

export const MAX_CHANNEL_INPUT = 200;
const RECENT_VIDEOS = 30;
const SHORTS_MAX_SECONDS = 180;
const LIST_MAX = 10;

type Check<Value> = (value: unknown) => value is Value;
type Checked<Rule> = Rule extends Check<infer Value> ? Value : never;

const record =
  <Rules extends Record<string, Check<unknown>>>(rules: Rules) =>
  (value: unknown): value is { [Name in keyof Rules]: Checked<Rules[Name]> } => {
    const fields = asRecord(value);
    return fields !== null && Object.entries(rules).every(([name, check]) => check(fields[name]));
  };
const list =
  <Value>(check: Check<Value>, min = 0, max = LIST_MAX) =>
  (value: unknown): value is Value[] =>
    Array.isArray(value) && value.length >= min && value.length <= max && value.every(check);
const upTo =
  (max: number) =>
  (value: unknown): value is number =>
    isCount(value) && value <= max;
const orNull =
  <Value>(check: Check<Value>) =>
  (value: unknown): value is Value | null =>
    value === null || check(value);
const isLine = (value: unknown): value is string => isText(value) && value.trim() !== '';

const isFormat = record({ count: isCount, averageViews: isCount });

const SECTION_RULES = {
  /** Types of titles, with the results of their videos. */
  patterns: list(record({ label: isLine, count: isCount, averageViews: isCount })),
  /**
   * `weekdays` counts videos by the day of their release, from Monday. `bestHour` is the hour at which the most watched
   * ones were released.
   */
  rhythm: record({ perWeek: isCount, weekdays: list(isCount, 7, 7), bestHour: orNull(upTo(23)) }),
  split: record({ shorts: isFormat, long: isFormat }),
  comments: record({
    summary: isText,
    tones: list(record({ label: isLine, share: upTo(1) })),
    wishes: list(isLine),
  }),
  identity: orNull(record({ line: isLine, audience: isText, strengths: list(isLine) })),
  /** One entry for each week. */
  roadmap: orNull(list(record({ goal: isLine, steps: list(isLine) }), 1, 4)),
};

export type SectionName = keyof typeof SECTION_RULES;
export type Sections = { [Name in SectionName]?: Checked<(typeof SECTION_RULES)[Name]> };
export const SECTION_NAMES = Object.keys(SECTION_RULES) as SectionName[];

const isRecent = record({
  count: isCount,
  averageViews: isCount,
  medianViews: isCount,
  shortsShare: upTo(1),
});
const isTopic = record({ title: isLine, reason: isText });
const isRecentShort = record({
  id: isText,
  title: isText,
  views: isCount,
  publishedAt: isText,
  durationSeconds: (value): value is number => upTo(SHORTS_MAX_SECONDS)(value) && value > 0,
});

export interface ChannelInsights {
  channel: Omit<ChannelRow, 'publishedAt'>;
  recent: Checked<typeof isRecent>;
  top: VideoRow[];
  topics: Checked<typeof isTopic>[];
  recentShorts: Checked<typeof isRecentShort>[];
  sections: Sections;
}

export const recentShortsOf = (value: unknown) => listOf(value).filter(isRecentShort).slice(0, RECENT_VIDEOS);
const topicsOf = (value: unknown) => listOf(value).filter(isTopic).slice(0, LIST_MAX);

/** Null without the channel's figures. Invalid rows and sections are dropped. */
export function channelInsightsOf(value: unknown): ChannelInsights | null {
  const { channel, recent, top, topics, recentShorts, sections } = asRecord(value) ?? {};
  if (!isChannelFigures(channel) || !isRecent(recent)) return null;
  const told = asRecord(sections) ?? {};
  const good = SECTION_NAMES.filter((name) => SECTION_RULES[name](told[name]));
  return {
    channel,
    recent,
    top: listOf(top).filter(isVideoRow).slice(0, LIST_MAX),
    topics: topicsOf(topics),
    recentShorts: recentShortsOf(recentShorts),
    sections: Object.fromEntries(good.map((name) => [name, told[name]])),
  };
}

/** The parts that have arrived so far. */
export interface PartialInsights {
  stats?: ChannelInsights;
  sections: Sections;
}

export function applyInsightPart(partial: PartialInsights, part: InsightsPart): PartialInsights {
  const { stats, sections } = partial;
  if (part.part === 'done') return partial;
  if (part.part === 'stats')
    return { stats: stats ?? channelInsightsOf(part.insights) ?? undefined, sections };
  if (part.part === 'topics')
    return { stats: stats && { ...stats, topics: topicsOf(part.topics) }, sections };
  return SECTION_RULES[part.part](part.value)
    ? { stats, sections: { ...sections, [part.part]: part.value } }
    : partial;
}
