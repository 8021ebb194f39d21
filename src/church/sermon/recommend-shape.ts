// Defines the additional request fields for sermon shorts.
import type { RecommendRequest } from '#ai/recommend/requests.ts';
import { between } from '#shared/project/checks/fields.ts';
import { asRecord, textOf } from '#shared/record.ts';

const MAX_LINE = 180;
const MAX_CONTENT = 6000;

const seconds = between(0, Number.MAX_VALUE);

export function requestExtras(
  payload: Readonly<Record<string, unknown>>,
): Pick<RecommendRequest, 'sermon' | 'sermonRange'> {
  const given = asRecord(payload.sermon) ?? {};
  const texts = Object.entries({
    title: textOf(given.title).trim().slice(0, MAX_LINE),
    scripture: textOf(given.scripture).trim().slice(0, MAX_LINE),
    content: textOf(given.content).slice(0, MAX_CONTENT),
  }).filter(([, text]) => text.trim());
  const range = asRecord(payload.sermonRange);
  const [startSeconds, endSeconds] = [seconds(range?.startSeconds), seconds(range?.endSeconds)];
  const hasRange = startSeconds !== null && endSeconds !== null && startSeconds < endSeconds;
  return {
    ...(texts.length > 0 && { sermon: Object.fromEntries(texts) }),
    ...(hasRange && { sermonRange: { startSeconds, endSeconds } }),
  };
}
