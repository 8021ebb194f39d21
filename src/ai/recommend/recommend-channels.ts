import type { RequestFrame } from '#bridge/request-frame.ts';
import { type Arrival, askCandidates, hasOrders, type RecommendAsk } from '#editing/proposals/asking/ask.ts';
import { createJoinedWork } from '#kit/joined-work.ts';
import type { Ledger } from '#server/orders/ledger.ts';
import { failed } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';
import { looseNumber } from '#shared/numbers.ts';
import { answeredCandidates } from '#shared/project/checks/recommendation.ts';
import { newId, type Project } from '#shared/project/project-types.ts';
import { asRecord, textOf } from '#shared/record.ts';
import type { HeldStore } from '#shell/stores/held-results.ts';
import type { JobBoard } from '#shell/stores/job-board.ts';
import type { SpeedLines } from '#shell/stores/speed-lines.ts';
import { createRunningCalls } from '../running-calls.ts';
import { isRecommendRequest, rebuildRecommendRequest } from './recommend-checks.ts';
import { RECOMMEND_PATH, type RecommendClient, recommendTag } from './recommend-client.ts';
import type { RecommendAnswer, RecommendRequest } from './requests.ts';

export interface RecommendServices {
  client: RecommendClient;
  ledger: Pick<Ledger, 'layWith'>;
  held: Pick<HeldStore, 'put' | 'peek'>;
  /** Returns null for a project that can't be read now or was deleted. */
  loadProject(id: string): Promise<Project | null>;
  jobBoard: Pick<JobBoard, 'track'>;
  speed: Pick<SpeedLines, 'writeSpeed' | 'waitSinceTranscribe'>;
  /** Returns additional fields for an edition's requests, checked from the page's request. */
  requestExtras?(body: Readonly<Record<string, unknown>>): object;
  autoDraftQuietFor(projectId: string): boolean;
  notifyIfAway(body: string): unknown;
  /** Called when a request has succeeded. */
  noteUse(): void;
}

export function registerRecommendChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  {
    client,
    ledger,
    held,
    loadProject,
    jobBoard,
    speed,
    requestExtras,
    autoDraftQuietFor,
    notifyIfAway,
    noteUse,
  }: RecommendServices,
): void {
  const joined = createJoinedWork<RecommendAnswer>();
  /** Requests that are still waiting for the server's status report. They can be cancelled, too. */
  const waiting = createRunningCalls();

  const tellArrived = (count: number) => notifyIfAway(`추천 클립 ${count}개가 도착했습니다.`);

  async function run(
    request: RecommendRequest,
    projectId: string | null,
    { workSeconds, place }: { workSeconds: unknown; place: unknown },
  ) {
    const startedAt = Date.now();
    const waitMs = speed.waitSinceTranscribe();
    const more = request.avoidRanges !== undefined;
    const answer = await jobBoard.track({ kind: 'recommend', projectId, phase: more ? 'more' : null }, () =>
      client.recommend(request, { tag: recommendTag(projectId, more), place }),
    );
    const candidates = answer.ok ? answer.candidates.length : 0;
    speed.writeSpeed('recommend', {
      ok: answer.ok,
      ms: Date.now() - startedAt,
      waitMs,
      sentences: request.transcript.sentences.length,
      candidates,
      workSeconds: looseNumber(workSeconds) || undefined,
    });
    if (!answer.ok) return answer;
    if (!projectId || !autoDraftQuietFor(projectId)) tellArrived(candidates);
    noteUse();
    return answer;
  }

  handle('qx:shorts:recommend', async (_event, payload) => {
    const body = payload ?? {};
    const projectId = isValidId(body.projectId) ? body.projectId : null;
    const tag = recommendTag(projectId, 'avoidRanges' in rebuildRecommendRequest(body, 0));
    const limit = await waiting.run(tag, async (signal) => {
      const told = await client.instructionsLimit();
      return signal.aborted ? null : told;
    });
    if (limit === null) return failed('cancelled');
    const request = { ...rebuildRecommendRequest(body, limit), ...requestExtras?.(body) };
    if (!isRecommendRequest(request)) return { ok: false };
    const { workSeconds, ask, session } = body;
    const place = projectId && ask ? { projectId, ask, session } : undefined;
    const work = () => run(request, projectId, { workSeconds, place });
    return projectId ? joined(`${tag}|${JSON.stringify(request)}`, work) : work();
  });

  ledger.layWith(RECOMMEND_PATH, async (place, body, order) => {
    const { projectId, ask, session } = asRecord(place) ?? {};
    const candidates = answeredCandidates(body);
    if (!isValidId(projectId) || candidates.length === 0) return false;
    if ((await held.peek(projectId)).includes('recommend')) return null;
    const project = await loadProject(projectId);
    // When only one of two lengths has come, the page shows it, and keeps it for another press for both.
    if (!project || hasOrders(project, [order])) return false;
    const came = async () => ({ ok: true as const, candidates, orders: [order] });
    const answer = await askCandidates(came, project, ask as RecommendAsk, newId);
    if (!answer.ok) return false;
    const value: Arrival = { ...answer.arrival, asked: textOf(session) };
    // The page looks for what is held when a job has ended. In this phase, it goes on showing what the user is working with.
    const { ok } = await jobBoard.track({ kind: 'recommend', projectId, phase: 'more' }, () =>
      held.put({ projectId, kind: 'recommend', value }),
    );
    if (ok) tellArrived(candidates.length);
    return ok;
  });

  handle('qx:shorts:recommend:cancel', (_event, payload) => {
    const { projectId, more } = payload ?? {};
    const tag = typeof projectId === 'string' ? recommendTag(projectId, more === true) : undefined;
    waiting.cancel(tag);
    client.cancel(tag);
  });
  handle('qx:shorts:recommend:more-supported', () => client.supportsMore());
  handle('qx:shorts:recommend:genres2-supported', () => client.supportsGenres2());
  handle('qx:shorts:recommend:instructions-limit', () => client.instructionsLimit());
}
