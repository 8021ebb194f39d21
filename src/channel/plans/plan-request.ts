/** Checks the request for plan ideas. An invalid request is refused, never corrected. */
import { asRecord, isText, listOf } from '#shared/record.ts';
import {
  CHANNEL_TITLE_MAX,
  cleanLine,
  firstOfEachId,
  isCount,
  isCountOrNull,
  isOneOf,
  isTime,
  isVideoId,
  KEEP_MS,
  VIDEO_TITLE_MAX,
} from '../fetched-fields.ts';

export const PLAN_EVIDENCE_MAX = 8;
export const PLAN_SEED_MAX = 120;
export const PLANS_PER_RUN = 3;
export const PLAN_SOURCES = ['mine', 'saved'] as const;
const FUTURE_SLACK_MS = 5 * 60_000;
const LANGUAGE = /^[a-z]{2,3}(?:-[A-Za-z]{2,4})?$/;

/** A summary of the channel. The figures are those of its recent videos. */
export interface ChannelSummary {
  title: string;
  count: number;
  averageViews: number;
  medianViews: number;
}

/** A video on which an idea is based. */
export interface EvidenceRow {
  id: string;
  title: string;
  channelTitle: string;
  views: number | null;
  publishedAt: string;
  /** When the video's figures were fetched. */
  observedAt: string;
  source: (typeof PLAN_SOURCES)[number];
}

export interface ChannelPlanRequest {
  language: string;
  channel: ChannelSummary | null;
  /** What the user wants the videos to be about. */
  seed: string | null;
  evidence: EvidenceRow[];
  /** Requests the text for the first 30 seconds, too. */
  script?: true;
}

const isEmpty = (others: object) => Object.keys(others).length === 0;

function parseChannel(value: unknown): ChannelSummary | null {
  const { title: told, count, averageViews, medianViews, ...others } = asRecord(value) ?? {};
  const title = cleanLine(told, CHANNEL_TITLE_MAX);
  return title && isEmpty(others) && isCount(count) && isCount(averageViews) && isCount(medianViews)
    ? { title, count, averageViews, medianViews }
    : null;
}

function parseEvidence(value: unknown, nowMs: number): EvidenceRow | null {
  const row = asRecord(value) ?? {};
  const { id, title: told, channelTitle: by, views, publishedAt, observedAt, source, ...others } = row;
  const title = cleanLine(told, VIDEO_TITLE_MAX);
  const channelTitle = by === '' ? by : cleanLine(by, CHANNEL_TITLE_MAX);
  if (!isEmpty(others) || !isVideoId(id) || !title || channelTitle === null || !isCountOrNull(views))
    return null;
  if ((publishedAt !== '' && !isTime(publishedAt)) || !isTime(observedAt) || !isOneOf(PLAN_SOURCES, source))
    return null;
  const age = nowMs - Date.parse(observedAt);
  return age >= -FUTURE_SLACK_MS && age <= KEEP_MS
    ? { id, title, channelTitle, views, publishedAt, observedAt, source }
    : null;
}

export function pickPlanRequest(input: unknown, nowMs: number): ChannelPlanRequest | null {
  const {
    language,
    channel: summary,
    seed: typed,
    evidence: rows,
    script,
    ...others
  } = asRecord(input) ?? {};
  if (!isEmpty(others) || !isText(language) || !LANGUAGE.test(language)) return null;
  if (script !== undefined && script !== true) return null;
  const channel = parseChannel(summary);
  const seed = cleanLine(typed, PLAN_SEED_MAX);
  if ((!channel && summary !== null) || (!seed && typed !== null)) return null;
  const evidence = firstOfEachId(listOf(rows).flatMap((row) => parseEvidence(row, nowMs) ?? []));
  const { length } = evidence;
  if (length === 0 || length > PLAN_EVIDENCE_MAX || length < listOf(rows).length) return null;
  return { language, channel, seed, evidence, ...(script && { script }) };
}
