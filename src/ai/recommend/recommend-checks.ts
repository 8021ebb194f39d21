// Checks requests for clip proposals before they are sent, and answers before the page gets them.
import { between, flag, text } from '#shared/project/checks/fields.ts';
import {
  GENRE_SPOTS_MAX,
  isCandidateSet,
  isPieceList,
  keepableCandidate,
  MAX_AVOID_RANGES,
  MAX_RECOMMEND_SENTENCES,
  MAX_SESSION_INSTRUCTIONS,
  RECOMMEND_GENRES,
  RECOMMEND_LENGTH_KEYS,
} from '#shared/project/checks/recommendation.ts';
import { isMemberOf, type RecommendCandidate } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import type { RecommendRange, RecommendRequest } from './requests.ts';

/** The rules that differ between editions. */
export interface RecommendRules {
  lengths?: readonly string[];
  piecesLimit?(candidate: RecommendCandidate): number | undefined;
  candidateOk?(candidate: RecommendCandidate): boolean;
}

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
  lengths: readonly string[] = RECOMMEND_LENGTH_KEYS,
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

/**
 * Whether the answer is valid. One invalid candidate makes all of it invalid. Mood and hook are checked by the page.
 */
export function isRecommendResponse(
  value: unknown,
  rules?: RecommendRules,
): value is { candidates: RecommendCandidate[] } {
  const given = asRecord(value)?.candidates;
  if (!Array.isArray(given) || !given.every(asRecord)) return false;
  const candidates = given as RecommendCandidate[];
  return (
    // Pieces are checked separately below, because an edition may allow others than a stored session.
    isCandidateSet({
      candidates: candidates.map((one) => ({ ...keepableCandidate(one), pieces: undefined })),
    }) &&
    candidates.every(
      (one) =>
        (one.pieces === undefined || isPieceList(one.pieces, rules?.piecesLimit?.(one))) &&
        (rules?.candidateOk?.(one) ?? true),
    )
  );
}
