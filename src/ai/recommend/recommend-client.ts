import type { Health } from '#server/own-server.ts';
import { failed } from '#shared/answer.ts';
import { same } from '#shared/project/checks/fields.ts';
import {
  LEGACY_RECOMMEND_INSTRUCTIONS,
  MAX_SESSION_INSTRUCTIONS,
} from '#shared/project/checks/recommendation.ts';
import type { CandidatePiece, RecommendCandidate } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { placeInCopy, type SaidLine } from '#shared/same-speech.ts';
import { type AiServer, offers } from '../ai-server.ts';
import { createRunningCalls } from '../running-calls.ts';
import type { AiFeatureName } from '../server-types.ts';
import { isRecommendResponse, type RecommendRules } from './recommend-checks.ts';
import type { RecommendAnswer, RecommendRange, RecommendRequest } from './requests.ts';

export const RECOMMEND_PATH = '/api/recommend';

/** The user may see other scenes by now, and have corrected a line. */
const wishAt = (place: unknown) => ({ ...asRecord(place), session: undefined, said: undefined });

/** What is asked for, apart from what is said, and when. The manuscript of a sermon can't always be read. */
const wishOf = ({ sermon, ...request }: RecommendRequest) => ({
  ...request,
  ...{ transcript: undefined, genreSpots: undefined, focusRanges: undefined, sermonRange: undefined },
  ...(sermon && { sermon: { ...sermon, content: undefined } }),
});

/** Returns the scenes that were proposed for a speech and that a shortened copy of it still has, with their times there. */
function scenesIn(
  request: RecommendRequest,
  earlier: unknown,
  candidates: readonly RecommendCandidate[],
): RecommendCandidate[] {
  const { wish, lines } = (asRecord(earlier)?.said ?? {}) as { wish?: unknown; lines?: SaidLine[] };
  // Further scenes are found beside others, which another project may not have.
  if (!lines || request.avoidRanges || !same(wish, wishOf(request))) return [];
  const placeOf = placeInCopy(lines, request.transcript.sentences);
  if (!placeOf) return [];
  const rangeOf = <Range extends RecommendRange>(range: Range): Range | null => {
    const span = placeOf({ start: range.startSeconds, end: range.endSeconds });
    return span && { ...range, startSeconds: span.start, endSeconds: span.end };
  };
  return candidates.flatMap((candidate) => {
    const scene = rangeOf(candidate);
    const pieces = candidate.pieces?.map(rangeOf);
    if (!scene || pieces?.includes(null)) return [];
    const hookAt = candidate.hookAt && placeOf(candidate.hookAt);
    return { ...scene, ...(pieces && { pieces: pieces as CandidatePiece[] }), hookAt: hookAt ?? undefined };
  });
}

/** Longer than the server's own limit, so that its answer still arrives when it gives up. */
const TIMEOUT_MS = 310_000;
const HEALTH_KEEP = { keepMs: 600_000, failKeepMs: 60_000 };
const REASONS: Partial<Record<string, string>> = {
  'no-server': 'no-server',
  'no-token': 'signed-out',
  'no-space': 'space',
  stopped: 'cancelled',
  unanswered: 'network',
  'never-sent': 'network',
};

/** The name under which a request can be stopped: a project's first proposals, or additional ones. */
export const recommendTag = (projectId: string | null, more: boolean) =>
  `${projectId ?? ''}:${more ? 'more' : 'ask'}`;

export type RecommendClient = ReturnType<typeof createRecommendClient>;

/** Asks the server which clips a transcript contains. Never rejects. */
export function createRecommendClient(
  server: AiServer,
  { rules, timeoutMs = TIMEOUT_MS }: { rules?: RecommendRules; timeoutMs?: number } = {},
) {
  const calls = createRunningCalls();
  /**
   * Whether the server accepts longer instructions. It doesn't become false again, because the page already allows the
   * longer text.
   */
  let takesLongWishes = false;
  /** The last status report. A later one that didn't come says nothing, and mustn't change what the user has chosen. */
  let known: Health | null = null;

  async function supports(feature: AiFeatureName): Promise<boolean> {
    known = (await server.health(HEALTH_KEEP)) ?? known;
    takesLongWishes ||= offers(known, 'recommend-instructions-500');
    return offers(known, feature);
  }

  async function ask(
    request: RecommendRequest,
    signal: AbortSignal,
    place?: unknown,
  ): Promise<RecommendAnswer> {
    const said = { wish: wishOf(request), lines: request.transcript.sentences };
    const answer = await server.call({
      path: RECOMMEND_PATH,
      json: request,
      ...(place !== undefined && {
        place: { ...asRecord(place), said },
        // Whoever has corrected a line since then still gets the scenes that he had asked for.
        isSamePlace: (other) => same(wishAt(other), wishAt(place)),
        saidIn(other, told) {
          const scenes = isRecommendResponse(told, rules) ? scenesIn(request, other, told.candidates) : [];
          return scenes.length > 0 ? { scenes } : null;
        },
      }),
      bearer: 'required',
      timeoutMs,
      signal,
    });
    if (answer.kind === 'ok' && isRecommendResponse(answer.body, rules)) {
      const { scenes = answer.body.candidates } = asRecord(answer.earlierPlace) ?? {};
      return { ok: true, candidates: scenes as RecommendCandidate[] };
    }
    if (answer.kind === 'refused') {
      const { instructions = '', avoidRanges, wishMust } = request;
      if (answer.status === 400 && instructions.length > LEGACY_RECOMMEND_INSTRUCTIONS)
        return failed('too-long');
      const isEmpty = answer.status === 502 && asRecord(answer.body)?.error === 'empty';
      if (isEmpty && (avoidRanges || wishMust)) return failed('empty');
    }
    const reason = REASONS[answer.kind];
    return reason ? failed(reason) : { ok: false };
  }

  return {
    rules,
    /** `place` tells where scenes belong that come without another press. */
    recommend: (request: RecommendRequest, { tag, place }: { tag?: string; place?: unknown } = {}) =>
      calls.run(tag, (signal) => ask(request, signal, place)),
    cancel: calls.cancel,
    supportsMore: () => supports('recommend-more'),
    supportsGenres2: () => supports('recommend-genres-2'),
    supportsSay: () => supports('say-edit'),
    async instructionsLimit(): Promise<number> {
      if (!takesLongWishes) await supports('recommend-instructions-500');
      return takesLongWishes ? MAX_SESSION_INSTRUCTIONS : LEGACY_RECOMMEND_INSTRUCTIONS;
    },
  };
}
