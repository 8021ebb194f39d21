// Tells the server which ranges it needn't propose again, and whether any part of the source is left.
import type { RecommendRange } from '#ai/recommend/requests.ts';
import { clamp } from '#shared/numbers.ts';
import {
  candidateRanges,
  MAX_AVOID_RANGES,
  MAX_RECOMMEND_CANDIDATES,
} from '#shared/project/checks/recommendation.ts';
import type { RecommendCandidate } from '#shared/project/project-types.ts';
import type { SourceStretch } from '../../script/script-cuts.ts';

/** A proposed clip may be as short as this share of the requested length. */
const SHORTEST_SHARE = 0.6;

/**
 * Reduces ranges to the number that a request may hold by joining the closest neighbours first. Ranges must be in order
 * of time.
 */
export function thinnedRanges(given: readonly RecommendRange[]): RecommendRange[] {
  const ranges = [...given];
  while (ranges.length > MAX_AVOID_RANGES) {
    const gaps = ranges.slice(1).map((next, place) => next.startSeconds - ranges[place]!.endSeconds);
    const at = gaps.indexOf(Math.min(...gaps));
    const [one, next] = [ranges[at]!, ranges[at + 1]!];
    ranges.splice(at, 2, {
      startSeconds: one.startSeconds,
      endSeconds: Math.max(one.endSeconds, next.endSeconds),
    });
  }
  return ranges;
}

export function avoidRangesOf(candidates: readonly RecommendCandidate[]): RecommendRange[] {
  const merged: RecommendRange[] = [];
  for (const { start, end } of candidates
    .flatMap(candidateRanges)
    .sort((one, other) => one.start - other.start)) {
    const last = merged.at(-1);
    if (last && start <= last.endSeconds) last.endSeconds = Math.max(last.endSeconds, end);
    else merged.push({ startSeconds: start, endSeconds: end });
  }
  return thinnedRanges(merged);
}

interface MoreFacts {
  supported: boolean;
  count: number;
  range: SourceStretch;
  durationSeconds: number;
  /** These ranges never overlap. */
  ranges: readonly RecommendRange[];
  targetSeconds: number;
}

export function moreButtonState({
  supported,
  count,
  range,
  durationSeconds,
  ranges,
  targetSeconds,
}: MoreFacts): {
  show: boolean;
  why: 'full' | 'noRoom' | null;
} {
  if (!supported) return { show: false, why: null };
  if (count >= MAX_RECOMMEND_CANDIDATES) return { show: true, why: 'full' };
  const [from, to] = [clamp(range.from, 0, durationSeconds), clamp(range.to, 0, durationSeconds)];
  const used = ranges.reduce(
    (sum, one) => sum + clamp(one.endSeconds, from, to) - clamp(one.startSeconds, from, to),
    0,
  );
  return { show: true, why: to - from - used < targetSeconds * SHORTEST_SHARE ? 'noRoom' : null };
}
