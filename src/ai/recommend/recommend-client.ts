import type { Health } from '#server/own-server.ts';
import { failed } from '#shared/answer.ts';
import {
  answeredCandidates,
  LEGACY_RECOMMEND_INSTRUCTIONS,
  MAX_SESSION_INSTRUCTIONS,
} from '#shared/project/checks/recommendation.ts';
import { asRecord } from '#shared/record.ts';
import { type AiServer, offers } from '../ai-server.ts';
import { createRunningCalls } from '../running-calls.ts';
import type { AiFeatureName } from '../server-types.ts';
import type { RecommendAnswer, RecommendRequest } from './requests.ts';

export const RECOMMEND_PATH = '/api/recommend';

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
export function createRecommendClient(server: AiServer, { timeoutMs = TIMEOUT_MS } = {}) {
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
    const answer = await server.call({
      path: RECOMMEND_PATH,
      json: request,
      place,
      bearer: 'required',
      timeoutMs,
      signal,
    });
    const candidates = answer.kind === 'ok' ? answeredCandidates(answer.body) : [];
    if (candidates.length > 0) return { ok: true, candidates };
    if (answer.kind === 'refused') {
      const { instructions = '', avoidRanges, wishMust } = request;
      if (answer.status === 400 && instructions.length > LEGACY_RECOMMEND_INSTRUCTIONS)
        return failed('too-long');
      const isEmpty = answer.status === 502 && asRecord(answer.body)?.error === 'empty';
      if (isEmpty && (avoidRanges || wishMust)) return failed('empty');
    }
    const reason = place && answer.isComing ? 'late' : REASONS[answer.kind];
    return reason ? failed(reason) : { ok: false };
  }

  return {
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
