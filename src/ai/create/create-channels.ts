import type { AskerEvent } from '#bridge/contract.ts';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { pushToAsker } from '#bridge/push.ts';
import type { RequestFrame } from '#bridge/request-frame.ts';
import type { Patience } from '#kit/patience.ts';
import { createArriving } from '#server/orders/arriving.ts';
import { type AiKind, type AiMadeRow, aiKindOf } from '#shared/ai-kinds.ts';
import { failed } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';
import type { JobBoard } from '#shell/stores/job-board.ts';
import type { AiMadeStore } from '../made/made-store.ts';
import type { VoiceHandler } from '../voice/voice-handler.ts';
import { createAiRuns, type RunServices } from './create-run.ts';
import { isJobId } from './field-rules.ts';
import type { AiCreateRequest } from './pick-create.ts';
import { reasonOrLate } from './pick-job.ts';
import type { AiCreateResult } from './requests.ts';

const MAX_LOGGED_STEP = 16;

type Asked = Pick<AiCreateRequest, 'kind' | 'option' | 'prompt'>;

interface AiChannelServices extends RunServices {
  made: AiMadeStore;
  voiceHandler: VoiceHandler;
  board: Pick<JobBoard, 'begin' | 'end'>;
  /** Writes kinds, states and reasons to the log, never a prompt, an address or a job's id. */
  log(message: string): void;
  onUsed(kind: AiKind): void;
  /** How long results are fetched again that were lost, put off, or found a full disk. */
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

/** Returns what ends the fetching in the background. */
export function registerAiChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  services: AiChannelServices,
): () => void {
  const { client, made, pending, voiceHandler, board, account, log, onUsed, patience } = services;
  const runs = createAiRuns(services);
  const { runCreate, runPoll } = runs;
  /** The rows on the job board for each job. Several presses that share one job have a row each. */
  const openRows = new Map<string, string[]>();
  /** The jobs that somebody waits for. */
  const polled = new Set<string>();
  const isPending = async (jobId: string) => (await pending.list()).some((job) => job.jobId === jobId);

  function endRow(row: string, result: AiCreateResult): void {
    const reason = result.ok ? null : result.reason;
    const isComing = reason === 'canceled' || reason === 'late';
    board.end(row, { ok: result.ok, reason: isComing ? 'cancelled' : reason });
  }

  handle('qx:shorts:ai:features', async (event) => {
    const [features, rows, jobs, shareState] = await Promise.all([
      client.features(),
      made.read(),
      pending.list(),
      made.shareState(),
    ]);
    fetchLater(event);
    const isOthers = ({ order }: AiMadeRow) => order && order.account !== (account() ?? '');
    const shown = Object.entries(rows).map(([path, row]) => [
      path,
      isOthers(row) ? { ...row, order: undefined } : row,
    ]);
    return {
      ...features,
      made: Object.fromEntries(shown),
      pending: jobs,
      share: shareState === 'on',
      shareState,
    };
  });

  handle('qx:shorts:ai:share', async (_event, payload) => {
    const on = payload?.on;
    if (typeof on !== 'boolean') return { ok: false };
    const ok = await made.share(on).catch(() => false);
    log(`share ${on ? 'on' : 'off'} -> ${ok ? 'ok' : 'failed'}`);
    return { ok };
  });

  async function create(
    asked: (Partial<Record<keyof Asked, unknown>> & { projectId?: unknown }) | null | undefined,
  ) {
    const kind = aiKindOf(asked?.kind);
    const row = board.begin({ kind: 'ai', projectId: isValidId(asked?.projectId) ? asked.projectId : null });
    const before = await runs.orderedBefore(asked);
    let result = await forPage(runCreate(before ?? asked));
    // The order never reached the server, which no longer takes its model.
    if (before && !result.ok && result.reason === 'invalid') result = await forPage(runCreate(asked));
    if (!result.ok) result = { ...result, reason: reasonOrLate(result) };
    if (result.ok && result.status === 'running')
      openRows.set(result.jobId, [...(openRows.get(result.jobId) ?? []), row]);
    else endRow(row, result);
    log(`create ${kind ?? '?'} -> ${logged(result)}`);
    if (result.ok && kind) onUsed(kind);
    return result;
  }

  async function poll(jobId: string, onStatus?: (status: 'queued' | 'running') => void) {
    if ((await isPending(jobId)) && !openRows.has(jobId)) openRows.set(jobId, [board.begin({ kind: 'ai' })]);
    polled.add(jobId);
    const result = await forPage(runPoll(jobId, (status) => onStatus?.(status)));
    polled.delete(jobId);
    // A job that can still be finished later keeps its row.
    if (result.ok || result.reason === 'canceled' || !(await isPending(jobId))) {
      for (const row of openRows.get(jobId) ?? []) endRow(row, result);
      openRows.delete(jobId);
    }
    log(`poll -> ${logged(result)}`);
    return result;
  }

  /** Returns what the user has ordered and nobody waits for: lost answers, and jobs to be received later. */
  async function unattended() {
    const [lost, jobs] = await Promise.all([runs.lostRequests(), pending.list()]);
    return { lost, jobIds: jobs.flatMap(({ jobId }) => (polled.has(jobId) ? [] : jobId)) };
  }

  /** Returns whether nothing is left to fetch. Failures are told only when no further attempt follows. */
  async function fetchUnattended(user: string): Promise<boolean> {
    const receive = (result: AiCreateResult, { kind, option, prompt }: Asked) => {
      if (listener && account() === user)
        pushToAsker(listener, 'qx:shorts:ai:received', { kind, option, prompt, result });
    };
    const { lost, jobIds } = await unattended();
    // When he signs in again, his page asks for the features, and with them for this.
    if (account() !== user || lost.length + jobIds.length === 0) return true;
    if ((await client.features()).on.length === 0) return false;
    const receiveJob = async (jobId: string) => {
      const result = await poll(jobId);
      const isOver = result.ok || (!result.noRoom && !(await isPending(jobId)));
      if (isOver) receive(result, await runs.askedFor(jobId));
    };
    const jobs = jobIds.map(receiveJob);
    for (const request of lost) {
      // While the others were fetched, the user may have received this one with another press.
      if (account() !== user || !(await runs.isLost(request))) continue;
      const result = await forPage(runCreate(request, true));
      log(`fetch ${request.kind} -> ${logged(result)}`);
      // The user was told that it would come by itself, so he hears when the server has ended it without a result.
      if (!result.ok && (account() !== user || (await runs.isLost(request)))) continue;
      if (result.ok && result.status === 'running') jobs.push(receiveJob(result.jobId));
      else {
        endRow(board.begin({ kind: 'ai' }), result);
        receive(result, request);
      }
    }
    await Promise.all(jobs);
    const left = await unattended();
    return left.lost.length + left.jobIds.length === 0;
  }

  const arriving = createArriving(fetchUnattended, patience);
  /** The page that asked last is told of what arrives. */
  let listener: AskerEvent | undefined;
  function fetchLater(asker: AskerEvent): void {
    listener = asker;
    arriving.fetchLater(account() ?? '');
  }

  const orFetchLater = async (asker: AskerEvent, asked: Promise<AiCreateResult>) => {
    const result = await asked;
    if (!result.ok) fetchLater(asker);
    return result;
  };

  handle('qx:shorts:ai:create', (event, body) => orFetchLater(event, create(body)));

  handle('qx:shorts:ai:poll', async (event, payload) => {
    const jobId = payload?.jobId;
    if (!isJobId(jobId)) return failed('invalid');
    const tellStatus = (status: 'queued' | 'running') =>
      pushToAsker(event, 'qx:shorts:ai:progress', { jobId, status });
    return orFetchLater(event, poll(jobId, tellStatus));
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

  return arriving.stopAll;
}
