/** Requests a channel's analysis and ideas for new videos from the server. */
import type { OwnServer } from '#server/own-server.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { asRecord, isText } from '#shared/record.ts';
import { isOneOf } from '../fetched-fields.ts';
import { channelKey } from '../watch/watch-rules.ts';
import { MAX_CHANNEL_INPUT, recentShortsOf, SECTION_NAMES } from './insight-records.ts';
import type { ChannelPlanRequest } from './plan-request.ts';
import type { ChannelInsightsRequest, InsightsAnswer, InsightsPart } from './requests.ts';

export const PLANS_PATH = '/api/channel-plan';
const TIMEOUT_MS = 55_000;
/**
 * Slightly longer than the server's own limit of a minute, so that its answer still arrives, even if it is an error.
 */
const PLAN_TIMEOUT_MS = 65_000;
const CALL = { bearer: 'required', maxBytes: 256 * 1024 } as const;
const INSIGHTS_KEYS = ['channel', 'recent', 'top', 'topics', 'sections'];

export function pickInsightsRequest(payload: unknown): ChannelInsightsRequest | null {
  const { channel, language, recentShorts, sections } = asRecord(payload) ?? {};
  if (!isText(channel) || !channel.trim()) return null;
  return {
    channel: channel.trim().slice(0, MAX_CHANNEL_INPUT),
    language: (isText(language) && language.slice(0, 16)) || 'ko',
    ...(recentShorts === true && { recentShorts }),
    ...(sections === true && { sections }),
  };
}

const pickInsights = (told: Record<string, unknown>): Record<string, unknown> => ({
  ...Object.fromEntries(Object.entries(told).filter(([key]) => INSIGHTS_KEYS.includes(key))),
  ...(Array.isArray(told.recentShorts) && { recentShorts: recentShortsOf(told.recentShorts) }),
});

function pickPart(line: unknown): InsightsPart | null {
  const { part, insights, topics, value } = asRecord(line) ?? {};
  const stats = asRecord(insights);
  if (part === 'stats') return stats && { part, insights: pickInsights(stats) };
  if (part === 'topics') return Array.isArray(topics) ? { part, topics } : null;
  if (isOneOf(SECTION_NAMES, part)) return value === undefined ? null : { part, value };
  return part === 'done' ? { part } : null;
}

function gatherParts(parts: readonly InsightsPart[], orderedAt?: number): InsightsAnswer {
  const stats = parts.find((each) => each.part === 'stats');
  if (!stats) return failed('failed');
  const topics = parts.find((each) => each.part === 'topics')?.topics ?? [];
  const sections = Object.fromEntries(
    parts.flatMap((each) => ('value' in each ? [[each.part, each.value]] : [])),
  );
  const hasSections = ['patterns', 'rhythm', 'split'].every((name) => name in sections);
  const insights = { ...stats.insights, topics, ...(hasSections && { sections }) };
  return { ok: true, insights, orderedAt, isCut: !parts.some(({ part }) => part === 'done') };
}

/** Which videos the ideas shall rest on. Their order and the figures of the day make no other wish. */
const planWish = ({ channel, evidence, ...request }: ChannelPlanRequest) => [
  request,
  channel?.title,
  evidence.map(({ id }) => id).sort(),
];

export type ChannelClient = ReturnType<typeof createChannelClient>;

export const createChannelClient = (server: OwnServer) => ({
  /**
   * Requests the analysis, which arrives in parts. If the connection breaks after the figures have come, the result
   * contains what was received.
   */
  async insights(
    json: ChannelInsightsRequest,
    onPart: (part: InsightsPart) => void,
  ): Promise<InsightsAnswer> {
    const parts: InsightsPart[] = [];
    function onLine(line: unknown) {
      const part = pickPart(line);
      if (!part) return;
      parts.push(part);
      try {
        onPart(part);
      } catch {
        // The error is ignored, because the page gets all parts again with the result.
      }
    }
    const answer = await server.call({
      ...CALL,
      path: '/api/channel',
      json,
      wish: { ...json, channel: channelKey(json.channel) },
      timeoutMs: TIMEOUT_MS,
      onLine,
    });
    if (parts.length > 0) return gatherParts(parts, answer.orderedAt);
    if (answer.kind === 'no-space') return failed('space');
    const body = ('body' in answer && asRecord(answer.body)) || {};
    // A 404 without this code comes from a server that doesn't support the request, so it doesn't mean that the channel
    // is missing.
    if (answer.kind === 'refused' && answer.status === 404 && body.error === 'not_found')
      return failed('not_found');
    return answer.kind === 'ok' && body.channel && Array.isArray(body.topics)
      ? { ok: true, insights: pickInsights(body), orderedAt: answer.orderedAt }
      : failed('failed');
  },

  /** Ideas whose answer was lost are stored with what they rest on, which is the request. */
  async plan(json: ChannelPlanRequest): Promise<OkAnswer<{ plans: unknown[]; order?: string }>> {
    const answer = await server.call({
      ...CALL,
      path: PLANS_PATH,
      json,
      place: json,
      wish: planWish(json),
      timeoutMs: PLAN_TIMEOUT_MS,
    });
    if (answer.isComing) return failed('late');
    if (answer.kind === 'unanswered' || answer.kind === 'never-sent') return failed('unavailable');
    if (answer.kind === 'no-space') return failed('space');
    if (answer.kind !== 'ok' && answer.kind !== 'refused') return failed('failed');
    const { plans, error } = asRecord(answer.body) ?? {};
    if (answer.kind === 'ok')
      return Array.isArray(plans) ? { ok: true, plans, order: answer.requestId } : failed('failed');
    if (answer.status === 502 && error === 'no-plan') return failed('empty');
    if (answer.status === 400 && error === 'invalid-request') return failed('invalid');
    return failed(answer.status === 401 ? 'failed' : 'unavailable');
  },
});
