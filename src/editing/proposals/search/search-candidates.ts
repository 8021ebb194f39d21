// Turns search results into cards among the other proposals.

import { MAX_RECOMMEND_CANDIDATES } from '#shared/project/checks/recommendation.ts';
import type { RecommendCandidate } from '#shared/project/project-types.ts';
import { fnv1aKey } from '#shared/text-key.ts';
import { PROPOSALS } from '../../ko-editing.ts';
import { freeId } from '../asking/candidate-sets.ts';
import type { SearchHit } from './search.ts';
import { searchTerms } from './search-words.ts';

/**
 * Returns the same key for the same words in any order. It begins with a letter, so that it isn't mistaken for the
 * number of a result.
 */
export const queryKeyOf = (query: string) => `q${fnv1aKey(searchTerms(query).sort().join(' '))}`;

export const searchCandidates = (hits: readonly SearchHit[], key: string): RecommendCandidate[] =>
  hits.map(({ startSeconds, endSeconds, matched, title }, place) => ({
    id: `search-${key}-${place}`,
    title,
    hook: '',
    reason: PROPOSALS.foundReason(matched),
    startSeconds,
    endSeconds,
    emphasisKeywords: matched.map((text) => ({ text, color: 'yellow' })),
    origin: 'search',
  }));

interface SearchMerge {
  candidates: RecommendCandidate[];
  added: number;
  /** True when some results found no room. */
  full: boolean;
  /** True when every result is a clip already. */
  made: boolean;
  firstId: string | null;
}

export function mergeSearchCandidates(
  current: RecommendCandidate[],
  found: readonly RecommendCandidate[],
  key: string,
  clipIds: Readonly<Record<string, string>>,
): SearchMerge {
  const unchanged = { candidates: current, added: 0, full: false, made: false, firstId: null };
  const isApplied = ({ id }: RecommendCandidate) => Object.hasOwn(clipIds, id);
  const open = found.filter(
    (hit) =>
      !current.some(
        (one) => isApplied(one) && one.startSeconds === hit.startSeconds && one.endSeconds === hit.endSeconds,
      ),
  );
  if (open.length === 0) return { ...unchanged, made: found.length > 0 };

  const givesWay = (one: RecommendCandidate) => one.origin === 'search' && !isApplied(one);
  const isReplaced = (one: RecommendCandidate) => givesWay(one) && one.id.startsWith(`search-${key}-`);
  const ids = new Set(current.filter((one) => !isReplaced(one)).map(({ id }) => id));
  const fresh = open.map((hit) => ({ ...hit, id: freeId(hit.id, ids) }));
  const waiting = [...fresh];
  const list = current.flatMap((one) => (isReplaced(one) ? (waiting.shift() ?? []) : one));
  list.push(...waiting);
  while (list.length > MAX_RECOMMEND_CANDIDATES) {
    const older = list.findIndex((one) => givesWay(one) && !fresh.includes(one));
    list.splice(older >= 0 ? older : list.findLastIndex((one) => fresh.includes(one)), 1);
  }
  const added = list.filter((one) => fresh.includes(one));
  if (!added[0]) return { ...unchanged, full: true };
  return {
    candidates: list,
    added: added.length,
    full: added.length < fresh.length,
    made: false,
    firstId: added[0].id,
  };
}
