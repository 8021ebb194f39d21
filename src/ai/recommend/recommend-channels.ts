import type { RequestFrame } from '#bridge/request-frame.ts';
import { createJoinedWork } from '#kit/joined-work.ts';
import { failed } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';
import { looseNumber } from '#shared/numbers.ts';
import type { JobBoard } from '#shell/stores/job-board.ts';
import type { SpeedLines } from '#shell/stores/speed-lines.ts';
import { createRunningCalls } from '../running-calls.ts';
import { isRecommendRequest, rebuildRecommendRequest } from './recommend-checks.ts';
import { type RecommendClient, recommendTag } from './recommend-client.ts';
import type { RecommendAnswer, RecommendRequest } from './requests.ts';

export interface RecommendServices {
  client: RecommendClient;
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
  { client, jobBoard, speed, requestExtras, autoDraftQuietFor, notifyIfAway, noteUse }: RecommendServices,
): void {
  const joined = createJoinedWork<RecommendAnswer>();
  /** Requests that are still waiting for the server's status report. They can be cancelled, too. */
  const waiting = createRunningCalls();

  async function run(request: RecommendRequest, projectId: string | null, workSeconds: unknown) {
    const startedAt = Date.now();
    const waitMs = speed.waitSinceTranscribe();
    const more = request.avoidRanges !== undefined;
    const answer = await jobBoard.track({ kind: 'recommend', projectId, phase: more ? 'more' : null }, () =>
      client.recommend(request, { tag: recommendTag(projectId, more) }),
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
    if (!projectId || !autoDraftQuietFor(projectId))
      notifyIfAway(`추천 클립 ${candidates}개가 도착했습니다.`);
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
    if (!isRecommendRequest(request, client.rules?.lengths)) return { ok: false };
    const work = () => run(request, projectId, body.workSeconds);
    return projectId ? joined(`${tag}|${JSON.stringify(request)}`, work) : work();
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
