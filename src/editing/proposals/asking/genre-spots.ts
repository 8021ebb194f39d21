// Finds places of a talk that look typical of its genre. They are hints for the server, which makes its own choice.

import type { RecommendRange } from '#ai/recommend/requests.ts';
import { roundTo } from '#shared/numbers.ts';
import { GENRE_SPOTS_MAX, type RecommendGenre } from '#shared/project/checks/recommendation.ts';
import type { SourceSpan } from '#shared/project/project-types.ts';
import type { TimedLine } from '../../script/caption-lines.ts';

const WINDOW = { low: 0.7, high: 1.3 };
const MIN_SPOT_VALUE = 2;
/** Hints are dropped when they cover more than this share of the talk, since they then point at nothing. */
const MAX_SHARE = 0.6;

interface Scorer {
  /** Each sentence that contains one of these words scores a point. */
  cues: RegExp;
  /** A window that opens with a question scores a point as well. */
  asks?: true;
}

const ANSWERS: Scorer = {
  cues: /사실|솔직히|그때|처음|이유|왜냐|honestly|actually|because|remember/i,
  asks: true,
};
const TEACHES: Scorer = {
  cues: /[첫두세] ?번째|[첫둘셋]째|핵심|중요|방법|예를 들|정리하|first|second|important|for example/i,
};
const JUDGES: Scorer = {
  cues: /장점|단점|추천|가격|아쉬|비교|결론|만족|\bpros\b|\bcons\b|recommend|price|verdict/i,
};
const AMUSES: Scorer = { cues: /ㅋㅋ|하하|웃기|대박|말도 안|미쳤|haha|funny|no way/i };
const SCORERS: Partial<Record<RecommendGenre, Scorer>> = {
  interview: ANSWERS,
  podcast: ANSWERS,
  lecture: TEACHES,
  webinar: TEACHES,
  review: JUDGES,
  tech: JUDGES,
  comedy: AMUSES,
  variety: AMUSES,
  cooking: { cues: /큰술|스푼|그램|넣어|볶|끓|완성|비법|tablespoon|stir|bake/i },
  finance: { cues: /\d ?(?:%|퍼센트|만 ?원|억)|금리|수익|손실|percent|interest|profit/i },
};

const AUXILIARY = '(?:do|does|did|is|are|was|were|can|could|will|would|should|have|has)';
const ENGLISH_QUESTIONS = [
  `\\b(?:(?:what|why|how|when|where|who|which) ${AUXILIARY}|what if|how (?:many|much|long|often|come|about)|${AUXILIARY} you)\\b`,
  `^(?:(?:so|and|but|well|okay|um|uh|now) ){0,2}(?:what|why|how|who|${AUXILIARY} (?:i|we|he|she|it|they|that|there))\\b`,
].map((pattern) => new RegExp(pattern));
const KOREAN_QUESTION =
  /(?:^| )(?:궁금|여쭤)|(?:나요|[인은는신떤한런]가요|까요|[습입합됩]니까|는지요|[냐느]냐|어때요|어떠세요|뭐예요)$/;

/** Recognised speech often lacks the question mark. */
export function isQuestionLine(line: string): boolean {
  if (/[?？]\s*$/.test(line)) return true;
  const words = (line.toLowerCase().match(/[\p{L}\p{N}']+/gu) ?? []).join(' ');
  return ENGLISH_QUESTIONS.some((question) => question.test(words)) || KOREAN_QUESTION.test(words);
}

export const spokenInOrder = (sentences: readonly TimedLine[]): TimedLine[] =>
  sentences
    .filter(({ text, start, end }) => text.trim() && Number.isFinite(start + end) && end > start)
    .sort((one, other) => one.start - other.start || one.end - other.end);

const overlap = (one: RecommendRange) => (other: RecommendRange) =>
  one.startSeconds < other.endSeconds && other.startSeconds < one.endSeconds;

export function genreSpots(
  given: readonly TimedLine[],
  genre: RecommendGenre,
  targetSeconds: number,
  avoid: readonly RecommendRange[] = [],
): RecommendRange[] {
  const scorer = SCORERS[genre];
  const sentences = spokenInOrder(given);
  if (!scorer || !(targetSeconds > 0) || !sentences[0]) return [];
  const cued = sentences.map(({ text }) => scorer.cues.test(text));
  const windows: (RecommendRange & { value: number })[] = [];
  let last = 0;
  for (const [first, { text, start }] of sentences.entries()) {
    if (scorer.asks && !isQuestionLine(text)) continue;
    last = Math.max(last, first);
    while (last < sentences.length && sentences[last]!.end - start < targetSeconds * WINDOW.low) last += 1;
    const end = sentences[last]?.end;
    if (end === undefined) break;
    const value = cued.slice(first, last + 1).filter(Boolean).length + (scorer.asks ? 1 : 0);
    const window = { startSeconds: start, endSeconds: end, value };
    if (end - start <= targetSeconds * WINDOW.high && value >= MIN_SPOT_VALUE && !avoid.some(overlap(window)))
      windows.push(window);
  }

  const spots: RecommendRange[] = [];
  for (const window of windows.sort((one, other) => other.value - one.value)) {
    if (spots.length < GENRE_SPOTS_MAX && !spots.some(overlap(window))) spots.push(window);
  }
  const seconds = spots.reduce((sum, spot) => sum + spot.endSeconds - spot.startSeconds, 0);
  if (seconds > (sentences.at(-1)!.end - sentences[0].start) * MAX_SHARE) return [];
  return spots
    .map(({ startSeconds, endSeconds }) => ({
      startSeconds: roundTo(startSeconds, 2),
      endSeconds: roundTo(endSeconds, 2),
    }))
    .sort((one, other) => one.startSeconds - other.startSeconds);
}

/** Whether most of the ranges' length lies in the given places. */
export function liesInSpots(ranges: readonly SourceSpan[], spots: readonly RecommendRange[]): boolean {
  let excess = 0;
  for (const { start, end } of ranges) {
    excess -= (end - start) / 2;
    for (const spot of spots)
      excess += Math.max(0, Math.min(end, spot.endSeconds) - Math.max(start, spot.startSeconds));
  }
  return excess > 0;
}
