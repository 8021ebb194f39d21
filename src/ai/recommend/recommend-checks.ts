// Checks requests for clip proposals before they are sent.
import { between, flag, text } from '#shared/project/checks/fields.ts';
import {
  GENRE_SPOTS_MAX,
  MAX_AVOID_RANGES,
  MAX_RECOMMEND_SENTENCES,
  MAX_SESSION_INSTRUCTIONS,
  offeredLengths,
  RECOMMEND_GENRES,
} from '#shared/project/checks/recommendation.ts';
import { isMemberOf } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import type { RecommendRange, RecommendRequest } from './requests.ts';

const FLAGS = [
  'bundles',
  'guide',
  'strictLength',
  'punchyTitles',
  'moreCandidates',
  'wishMust',
  'fitRescue',
  'genreFocus',
  'genreShape',
] as const;
const RANGE_LISTS = {
  avoidRanges: MAX_AVOID_RANGES,
  focusRanges: MAX_AVOID_RANGES,
  genreSpots: GENRE_SPOTS_MAX,
};

const seconds = between(-Number.MAX_VALUE, Number.MAX_VALUE);
const languageCode = text(2, 16);

function isRecommendRanges(value: unknown, max: number): value is RecommendRange[] {
  const isRange = (range: unknown) => {
    const [start, end] = [seconds(asRecord(range)?.startSeconds), seconds(asRecord(range)?.endSeconds)];
    return start !== null && end !== null && start >= 0 && start < end;
  };
  return Array.isArray(value) && value.length <= max && value.every(isRange);
}

function isSentence(value: unknown): boolean {
  const sentence = asRecord(value);
  const [start, end] = [seconds(sentence?.start), seconds(sentence?.end)];
  return typeof sentence?.text === 'string' && start !== null && end !== null && start <= end;
}

export function isRecommendRequest(
  value: unknown,
  lengths: readonly string[] = offeredLengths(),
): value is RecommendRequest {
  const request = asRecord(value) ?? {};
  const absentOr = (name: string, clean: (field: unknown) => unknown) =>
    request[name] === undefined || clean(request[name]) !== null;
  const sentences = asRecord(request.transcript)?.sentences;
  return (
    isMemberOf(RECOMMEND_GENRES, request.genre) &&
    isMemberOf(lengths, request.targetLength) &&
    text(1)(request.language) !== null &&
    absentOr('instructions', text(0, MAX_SESSION_INSTRUCTIONS)) &&
    absentOr('writeLanguage', languageCode) &&
    FLAGS.every((name) => absentOr(name, flag)) &&
    Object.entries(RANGE_LISTS).every(([name, max]) =>
      absentOr(name, (list) => isRecommendRanges(list, max) || null),
    ) &&
    Array.isArray(sentences) &&
    sentences.every(isSentence)
  );
}

/** The known fields of the page's request, not yet checked. Optional fields with a wrong type are left out. */
export function rebuildRecommendRequest(
  body: Readonly<Record<string, unknown>>,
  instructionsLimit: number,
): Record<string, unknown> {
  const { transcript, genre, targetLength, instructions, language } = body;
  const given = asRecord(transcript)?.sentences;
  const sentenceOf = (sentence: unknown) => {
    const { text, start, end } = asRecord(sentence) ?? {};
    return { text, start, end };
  };
  const sentences = Array.isArray(given) ? given.slice(0, MAX_RECOMMEND_SENTENCES).map(sentenceOf) : given;
  const request: Record<string, unknown> = { transcript: { sentences }, genre, targetLength };
  if (typeof instructions === 'string') request.instructions = instructions.slice(0, instructionsLimit);
  request.language = language;
  if (languageCode(body.writeLanguage)) request.writeLanguage = body.writeLanguage;
  for (const name of FLAGS) if (body[name] === true) request[name] = true;
  for (const [name, max] of Object.entries(RANGE_LISTS)) {
    const ranges = body[name];
    if (!isRecommendRanges(ranges, max) || ranges.length === 0) continue;
    request[name] = ranges.map(({ startSeconds, endSeconds }) => ({ startSeconds, endSeconds }));
  }
  return request;
}
