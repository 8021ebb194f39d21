import type { AskerEvent } from '#bridge/contract.ts';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { pushToAsker } from '#bridge/push.ts';
import type { RequestFrame } from '#bridge/request-frame.ts';
import { createJoinedWork } from '#kit/joined-work.ts';
import { type Patience, untilFinal } from '#kit/patience.ts';
import { type AiKind, aiKindOf } from '#shared/ai-kinds.ts';
import { failed } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';
import type { JobBoard } from '#shell/stores/job-board.ts';
import type { AiMadeStore } from '../made/made-store.ts';
import type { VoiceHandler } from '../voice/voice-handler.ts';
import { createAiRuns, type RunServices } from './create-run.ts';
import { isJobId } from './field-rules.ts';
import type { AiCreateResult } from './requests.ts';

const MAX_LOGGED_STEP = 16;

interface AiChannelServices extends RunServices {
  made: AiMadeStore;
  voiceHandler: VoiceHandler;
  board: Pick<JobBoard, 'begin' | 'end'>;
  /** The id of the user who is signed in. */
  account(): string | null;
  /** Writes kinds, states and reasons to the log, never a prompt, an address or a job's id. */
  log(message: string): void;
  onUsed(kind: AiKind): void;
  /** How long a finished result waits for room on a full disk. */
  patience?: Patience;
}

async function forPage(run: Promise<AiCreateResult>): Promise<AiCreateResult> {
  const result = await run.catch(() => failed('failed'));
  if (!('asset' in result) || result.asset.kind === 'music') return result;
  return { ...result, asset: { ...result.asset, url: createMediaProtocolUrl(result.asset.path) } };
}

function logged(result: AiCreateResult): string {
  if (!result.ok) return result.reason;
  if (!('asset' in result)) return result.status;
  return `done${result.keyFailed ? ' key-failed' : ''}${result.keyMissed ? ' key-missed' : ''}`;
}

export function registerAiChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  services: AiChannelServices,
): void {
  const { client, made, pending, voiceHandler, board, account, log, onUsed, patience } = services;
  const runs = createAiRuns(services);
  const { runCreate, runPoll } = runs;
  /** The rows on the job board for each job. Several presses that share one job have a row each. */
  const openRows = new Map<string, string[]>();
  const isPending = async (jobId: string) => (await pending.list()).some((job) => job.jobId === jobId);

  function endRow(row: string, result: AiCreateResult): void {
    const reason = result.ok ? null : result.reason;
    board.end(row, { ok: result.ok, reason: reason === 'canceled' ? 'cancelled' : reason });
  }

  handle('qx:shorts:ai:features', async (event) => {
    const [features, rows, jobs, shareState] = await Promise.all([
      client.features(),
      made.read(),
      pending.list(),
      made.shareState(),
    ]);
    if (features.on.length > 0) void catchUp(event).catch(() => {});
    return { ...features, made: rows, pending: jobs, share: shareState === 'on', shareState };
  });

  handle('qx:shorts:ai:share', async (_event, payload) => {
    const on = payload?.on;
    if (typeof on !== 'boolean') return { ok: false };
    const ok = await made.share(on).catch(() => false);
    log(`share ${on ? 'on' : 'off'} -> ${ok ? 'ok' : 'failed'}`);
    return { ok };
  });

  async function create(body: { kind?: unknown; projectId?: unknown } | null | undefined) {
    const kind = aiKindOf(body?.kind);
    const row = board.begin({ kind: 'ai', projectId: isValidId(body?.projectId) ? body.projectId : null });
    const result = await forPage(runCreate(body));
    if (result.ok && result.status === 'running')
      openRows.set(result.jobId, [...(openRows.get(result.jobId) ?? []), row]);
    else endRow(row, result);
    log(`create ${kind ?? '?'} -> ${logged(result)}`);
    if (result.ok && kind) onUsed(kind);
    return result;
  }

  async function poll(jobId: string, onStatus?: (status: 'queued' | 'running') => void) {
    if ((await isPending(jobId)) && !openRows.has(jobId)) openRows.set(jobId, [board.begin({ kind: 'ai' })]);
    const result = await forPage(runPoll(jobId, (status) => onStatus?.(status)));
    // A job that can still be finished later keeps its row.
    if (result.ok || result.reason === 'canceled' || !(await isPending(jobId))) {
      for (const row of openRows.get(jobId) ?? []) endRow(row, result);
      openRows.delete(jobId);
    }
    log(`poll -> ${logged(result)}`);
    return result;
  }

  const joinWaiting = createJoinedWork<void>();
  /** Fetches a result again for which the disk had no room, until it is here. The page has already told the failure. */
  function onceThereIsRoom(asker: AskerEvent, result: AiCreateResult): AiCreateResult {
    const jobId = !result.ok && result.noRoom && result.jobId;
    if (jobId)
      void joinWaiting(jobId, async () => {
        const [user, asked] = [account(), await runs.askedFor(jobId)];
        const late = await untilFinal(
          () => poll(jobId),
          (told) => told.ok || !told.noRoom,
          new AbortController().signal,
          patience,
        );
        if (account() === user) pushToAsker(asker, 'qx:shorts:ai:received', { ...asked, result: late });
      }).catch(() => {});
    return result;
  }

  /** The user whose lost orders were fetched last. After another one has signed in, there may be new ones. */
  let caughtUp: string | null = null;
  async function catchUp(asker: AskerEvent): Promise<void> {
    const user = account();
    if (caughtUp === user) return;
    caughtUp = user;
    let isReached = true;
    for (const request of await runs.lostRequests()) {
      if (account() !== user) return;
      // While the others were fetched, the user may have received this one with another press.
      if (!(await runs.isLost(request))) continue;
      const answer = await create(request);
      const result = answer.ok && answer.status === 'running' ? await poll(answer.jobId) : answer;
      const { kind, option, prompt } = request;
      if (account() === user) pushToAsker(asker, 'qx:shorts:ai:received', { kind, option, prompt, result });
      onceThereIsRoom(asker, result);
      isReached &&= result.ok || result.reason !== 'unavailable';
    }
    if (!isReached && caughtUp === user) caughtUp = null;
  }

  handle('qx:shorts:ai:create', async (event, body) => onceThereIsRoom(event, await create(body)));

  handle('qx:shorts:ai:poll', async (event, payload) => {
    const jobId = payload?.jobId;
    if (!isJobId(jobId)) return failed('invalid');
    const result = await poll(jobId, (status) =>
      pushToAsker(event, 'qx:shorts:ai:progress', { jobId, status }),
    );
    return onceThereIsRoom(event, result);
  });

  handle('qx:shorts:ai:cancel', (_event, payload) => ({
    ok: client.cancel(isJobId(payload?.jobId) ? payload.jobId : undefined),
  }));

  handle('qx:shorts:ai:voice', async (_event, body) => {
    const answer = await voiceHandler(body ?? {}).catch(() => failed('failed'));
    const step = typeof body?.step === 'string' ? body.step.slice(0, MAX_LOGGED_STEP) : '?';
    log(`voice ${step} -> ${answer.ok ? 'ok' : answer.reason}`);
    return answer;
  });
}
