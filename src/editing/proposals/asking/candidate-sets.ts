// Merges several answers of the server into one list of candidates.
import type { RecommendAnswer } from '#ai/recommend/requests.ts';
import type { FailedAnswer } from '#shared/answer.ts';
import { MAX_RECOMMEND_CANDIDATES } from '#shared/project/checks/recommendation.ts';
import type { RecommendCandidate } from '#shared/project/project-types.ts';

/** At least this many candidates of each length stay, even when the other length scored better. */
const RUN_HEAD = 3;
/** The first list is kept this short, so that later searches and further proposals have room. */
const MERGED_CAP = 12;

const scoreOf = ({ score }: RecommendCandidate) => score ?? -1;
const bestFirst = (candidates: readonly RecommendCandidate[]) =>
  candidates.toSorted((one, other) => scoreOf(other) - scoreOf(one));

/** Returns the id, or the id with a number added when it is taken, and marks the result as taken. */
export function freeId(id: string, taken: Set<string>): string {
  let free = id;
  for (let number = 2; taken.has(free); number += 1) free = `${id}-${number}`;
  taken.add(free);
  return free;
}

interface LengthRun {
  length: string;
  candidates: readonly RecommendCandidate[];
}

function mergeLengthRuns(runs: readonly LengthRun[]): RecommendCandidate[] {
  const rows = runs
    .flatMap(({ length, candidates }) =>
      bestFirst(candidates).map((candidate, place) => ({ candidate, length, place })),
    )
    .sort((one, other) => scoreOf(other.candidate) - scoreOf(one.candidate));
  const heads = rows.filter(({ place }) => place < RUN_HEAD);
  const kept = [...heads, ...rows.filter(({ place }) => place >= RUN_HEAD)].slice(0, MERGED_CAP);
  const ids = new Set<string>();
  return rows
    .filter((row) => kept.includes(row))
    .map(({ candidate, length, place }) => {
      const plain = `${candidate.id}-L${length}`;
      return {
        ...candidate,
        id: freeId(ids.has(plain) ? `${candidate.id}-${place}-L${length}` : plain, ids),
      };
    });
}

type FoldedRuns =
  | {
      ok: true;
      candidates: RecommendCandidate[];
      length: string;
      lengths?: string[];
      /** True when one of the two requested lengths brought no candidates. */
      partial: boolean;
      partialReason?: string;
    }
  | { ok: false; result: FailedAnswer };

export function foldLengthRuns(lengths: readonly string[], answers: readonly RecommendAnswer[]): FoldedRuns {
  const runs = answers.flatMap((answer, place) =>
    answer.ok && answer.candidates.length > 0
      ? { length: lengths[place]!, candidates: answer.candidates }
      : [],
  );
  const failure = answers.find((answer) => !answer.ok);
  if (!runs[0]) return { ok: false, result: failure ?? { ok: false } };
  const { length } = runs[0];
  if (runs.length > 1) {
    return {
      ok: true,
      candidates: mergeLengthRuns(runs),
      length,
      lengths: runs.map((run) => run.length),
      partial: false,
    };
  }
  const candidates = bestFirst(runs[0].candidates).map((one, place) => ({
    ...one,
    id: `${one.id}-${place}`,
  }));
  return { ok: true, candidates, length, partial: lengths.length > 1, partialReason: failure?.reason };
}

/** Removes candidates that may go, starting at the end, until the given number of new ones has room. */
export function withRoomFor(
  count: number,
  candidates: readonly RecommendCandidate[],
  mayGo: (candidate: RecommendCandidate) => boolean,
): RecommendCandidate[] {
  const surplus = Math.max(0, candidates.length + count - MAX_RECOMMEND_CANDIDATES);
  const going = candidates.filter(mayGo).reverse().slice(0, surplus);
  return candidates.filter((candidate) => !going.includes(candidate));
}

const isSameScene = (one: RecommendCandidate) => (other: RecommendCandidate) =>
  Math.abs(one.startSeconds - other.startSeconds) < 1 && Math.abs(one.endSeconds - other.endSeconds) < 1;

/**
 * Adds further candidates behind the existing ones. Only search results may be removed to make room, and only those
 * that `needs` doesn't protect. `left` are the new ones for which there is no room.
 */
export function mergeMoreCandidates(
  current: RecommendCandidate[],
  more: readonly RecommendCandidate[],
  needs: (id: string) => boolean,
): { candidates: RecommendCandidate[]; left: RecommendCandidate[] } {
  const fresh = bestFirst(more).filter((one) => !current.some(isSameScene(one)));
  const kept = withRoomFor(fresh.length, current, ({ id, origin }) => origin === 'search' && !needs(id));
  const batch = Math.max(
    current.length,
    ...current.map(({ id }) => Number(/-m(\d+)-\d+$/.exec(id)?.[1] ?? 0) + 1),
  );
  const added = fresh.map((one, place) => ({ ...one, id: `${one.id}-m${batch}-${place}` }));
  const all = [...kept, ...added];
  return { candidates: all.slice(0, MAX_RECOMMEND_CANDIDATES), left: all.slice(MAX_RECOMMEND_CANDIDATES) };
}
