/** Manages the running flows, each with its own runner, and the paused ones stored on the disk. */

import { constants, existsSync } from 'node:fs';
import { copyFile, cp } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { obstacleFor, type Waits } from '#ai/create/until-settled.ts';
import { fileExists, fileSize } from '#kit/file-facts.ts';
import { causeOf } from '#kit/process/failure-cause.ts';
import { RecentMap } from '#kit/recent-map.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { createArriving } from '#server/orders/arriving.ts';
import { failed } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';
import { asRecord } from '#shared/record.ts';
import { scratchFlowOf } from '#shared/scratch/ids.ts';
import type { RunAnswer, RunRow, ScratchRun } from '#shared/scratch/run.ts';
import type { SceneClient } from '../run/materials/ai-job.ts';
import { writeFailure } from '../run/materials/place.ts';
import { flowFoldersIn, modifiedAt, SERVER_KEEP_MS, stalledRun } from '../run/record/clean-up.ts';
import { correctedRun, versionRun } from '../run/record/corrected-run.ts';
import { newRun, salvageRun } from '../run/record/new-run.ts';
import { copyOwnFiles } from '../run/record/own-copies.ts';
import { loadRun, readRun, requestIdsIn, runPathOf, saveRun } from '../run/record/run-file.ts';
import { fetchSteps, QUITTING, runScratch } from '../run/run-flow.ts';
import { resultOf, runSummary } from '../run/run-views.ts';
import { takeSameVoices } from '../run/spoken-before.ts';
import { assetsFrom } from '../run/step-handlers.ts';
import { fetchOrdered } from '../run/swap/fetch-ordered.ts';
import { hasMovedVideo, narrowRun } from './narrow-run.ts';
import type { FlowServices } from './services.ts';
import { createStoryBoards } from './story-board.ts';

/** A stop may arrive while the consent sheet still delays the start. It is remembered for this long. */
const STOP_AHEAD_MS = 10_000;
const STOPS_KEPT = 50;
const ROWS_MAX = 5;

type Asked =
  { readonly flow?: unknown; readonly projectId?: unknown; readonly ahead?: unknown } | null | undefined;
type Start = (dir: string) => Promise<ScratchRun | 'broken' | 'notfound' | 'moved'>;

export type FlowRuns = ReturnType<typeof createFlowRuns>;

export function createFlowRuns(services: FlowServices) {
  const { root, intake, board, stock, pending, ffmpeg } = services;
  const scratchRuns = new Map<string, { controller: AbortController; answer: Promise<RunAnswer> }>();
  /** The running flows for which nothing is made now, for example because a limit is used up. */
  const waitingFlows = new Set<string>();
  const scratchStopAhead = new RecentMap<string, number>(STOPS_KEPT);
  const storyBoardOf = createStoryBoards(services);
  const log = (line: string) => services.log('scratch-run', line);

  function waitsOf({ flow, account }: ScratchRun): Waits {
    let told: string | null = null;
    return {
      obstacle: () => obstacleFor(account, services.account()),
      onWait(waiting) {
        waitingFlows[waiting ? 'add' : 'delete'](flow);
        if (waiting !== told) services.push('qx:shorts:scratch:run-progress', { flow, waiting });
        told = waiting;
      },
      patience: services.patience,
    };
  }

  async function carry(
    run: ScratchRun,
    dir: string,
    client: SceneClient,
    signal: AbortSignal,
  ): Promise<RunAnswer> {
    const phaseOf = ({ done, all } = runSummary(run)) => `${done}/${all}`;
    const row = board.begin({ kind: 'scratch', phase: phaseOf() });
    try {
      const story = storyBoardOf(run, dir);
      intake.acceptStoredClips(run.scenes);
      const answer = await runScratch({
        run,
        dir,
        signal,
        assets: assetsFrom({
          client,
          waits: waitsOf(run),
          stock,
          pending,
          ffmpeg,
          cutClip: intake.scratchCutClip,
        }),
        bake: (input) => services.bake(input, { signal, send: story.bake }),
        onStep: story.step,
        onProgress() {
          const { done, all } = runSummary(run);
          board.progress(row, { phase: phaseOf(), percent: (done / all) * 100 });
          story.progress(done, all);
        },
      });
      // A reel from an earlier run must also survive the clean-up until its project is saved.
      if (answer.ok && answer.build) services.noteSourceHandedOut(answer.build.file.path);
      log(answer.ok ? `built fell ${runSummary(run).fellBack}` : `paused ${answer.reason} ${phaseOf()}`);
      return answer;
    } finally {
      // The row is closed as successful, because the page reports the result and lists paused flows itself.
      board.end(row, { ok: true });
      board.seen(row);
    }
  }

  /** Fetches what a paused flow has ordered. What wasn't sent stays as it is. */
  const arriving = createArriving(async (flow, signal) => {
    const { client } = services;
    const dir = join(root, flow);
    const run = await loadRun(dir);
    // A full disk has kept the pause out of the record.
    if (run?.status === 'running') run.status = 'paused';
    if (!client || run?.status !== 'paused') return true;
    const waits = { ...waitsOf(run), onWait() {} };
    const assetsWith = (waits: Waits) =>
      assetsFrom({ client, waits, stock, pending, ffmpeg, cutClip: intake.scratchCutClip });
    const inTurn = createSerialQueue();
    const persist = () => inTurn(() => saveRun(dir, run));
    const areOver = await Promise.all([
      fetchSteps({ run, dir, assets: assetsWith(waits), signal, persist }),
      // Pictures that were drawn again before the film was begun. The server may delete them before it is made.
      fetchOrdered(
        { dir, run },
        {
          client,
          pending,
          signal,
          waits,
          user: services.account(),
          imageWith: (waits) => assetsWith(waits).image,
          onReceived() {},
          persist,
        },
      ),
    ]);
    return areOver.every(Boolean);
  }, services.patience);

  /** A repeated press, a resume and a reopened page all get the result of the running flow. */
  function joinScratchRun(asked: Asked, start: Start): Promise<RunAnswer> | RunAnswer {
    const flow = scratchFlowOf(asked?.flow);
    const { client } = services;
    if (!flow || !client) return failed(flow ? 'off' : 'invalid');
    const under = scratchRuns.get(flow);
    if (under) return under.answer;

    const controller = new AbortController();
    if (Date.now() - scratchStopAhead.get(flow)! < STOP_AHEAD_MS) controller.abort();
    scratchStopAhead.delete(flow);
    const dir = join(root, flow);
    // Only one at a time may write the record of a flow.
    const answer = arriving
      .stop(flow)
      .then(() => start(dir))
      .then(async (run): Promise<RunAnswer> => {
        if (typeof run === 'string') return failed(run);
        if (run.status === 'done') {
          if (run.build && (await fileSize(run.build.file.path)) > 0)
            return { ok: true, ...resultOf(run), done: true, build: run.build };
          // The film's file was deleted, and is made again from what the flow has kept. It gets a project of its own.
          run.projectId = null;
        }
        return carry(run, dir, client, controller.signal);
      })
      .catch((error) => {
        log(`failed: ${causeOf(error)}`);
        return writeFailure(error);
      })
      .finally(() => {
        scratchRuns.delete(flow);
        waitingFlows.delete(flow);
        arriving.fetchLater(flow);
      });
    scratchRuns.set(flow, { controller, answer });
    return answer;
  }

  const stored: Start = async (dir) =>
    (await readRun(dir)) ?? ((await fileExists(runPathOf(dir))) ? 'broken' : 'notfound');

  /** Begins a flow with what a finished one has made and received. Returns that one's record, or null. */
  async function copyFlow(from: unknown, dir: string): Promise<ScratchRun | null> {
    const flow = scratchFlowOf(from);
    if (!flow) return null;
    // What is just arriving there would be gone before it is copied.
    await arriving.stop(flow);
    try {
      const run = await loadRun(join(root, flow));
      if (!run || run.account !== (services.account() ?? undefined)) return null;
      // The new flow names the user's own files itself. His videos may have gigabytes.
      const filter = (path: string) => !/^(?:\.|run\.json|own$)/.test(basename(path));
      await cp(join(root, flow), dir, { recursive: true, mode: constants.COPYFILE_FICLONE, filter });
      return run;
    } finally {
      arriving.fetchLater(flow);
    }
  }

  /**
   * A damaged record gives its request ids to the new one, because results may already be paid for. A whole one is used as
   * it is, unless the page says that the user has corrected the script. He can do that until the film is made.
   */
  async function storedOrNew(dir: string, payload: unknown): ReturnType<Start> {
    const { corrected, from } = asRecord(payload) ?? {};
    const found = await stored(dir);
    const own = typeof found === 'string' ? null : found;
    const isOwn = own?.account === (services.account() ?? undefined);
    if (own && !(corrected === true && isOwn && own.status !== 'done')) return own;
    // Text cards would take its place, and the rest of the film would be paid for.
    if (await hasMovedVideo(payload, intake)) return 'moved';
    const before = found === 'notfound' ? await copyFlow(from, dir) : own;
    const body = await narrowRun(payload, dir, intake);
    const begun = found === 'broken' ? salvageRun(await requestIdsIn(dir), body) : newRun(body);
    if (!begun) return found;
    begun.account = services.account() ?? undefined;
    await copyOwnFiles(begun, dir, before);
    const carried = corrected === true ? correctedRun : versionRun;
    const run = before ? carried(before, begun) : begun;
    await takeSameVoices(run, dir);
    if (found === 'broken') await copyFile(runPathOf(dir), `${runPathOf(dir)}.bad`).catch(() => {});
    await saveRun(dir, run);
    return run;
  }

  async function rowOf(flow: string): Promise<RunRow[]> {
    const dir = join(root, flow);
    const run = await loadRun(dir);
    const isRunning = scratchRuns.has(flow);
    if (!run) {
      const at = await modifiedAt(runPathOf(dir));
      return at === null ? [] : [{ flow, done: 0, all: 0, at, running: isRunning, broken: true }];
    }
    const { done, all } = runSummary(run);
    return run.status === 'done'
      ? []
      : [{ flow, done, all, at: run.at, running: isRunning, stalled: stalledRun(run) || undefined }];
  }

  return {
    run: (payload: Asked) => joinScratchRun(payload, (dir) => storedOrNew(dir, payload)),

    resume(payload: Asked) {
      scratchStopAhead.delete(scratchFlowOf(payload?.flow) ?? '');
      return joinScratchRun(payload, stored);
    },

    async list(): Promise<RunRow[]> {
      const rows = (await Promise.all((await flowFoldersIn(root)).map(rowOf))).flat();
      return rows
        .sort((a, b) => Number(b.stalled ?? 0) - Number(a.stalled ?? 0) || b.at - a.at)
        .slice(0, ROWS_MAX);
    },

    async made(payload: Asked): Promise<boolean> {
      const [flow, projectId] = [scratchFlowOf(payload?.flow), payload?.projectId];
      if (!flow || !isValidId(projectId)) return false;
      // Waits for the flow to end, because a resume from another window would overwrite this record with its own copy.
      await scratchRuns.get(flow)?.answer;
      const dir = join(root, flow);
      const run = await loadRun(dir);
      if (run?.build?.projectId !== projectId) return false;
      const steps = run.steps.map((step) =>
        step.key === 'project' ? { ...step, status: 'done' as const } : step,
      );
      const isSaved = await saveRun(dir, { ...run, status: 'done', projectId, steps }).then(
        () => true,
        () => false,
      );
      if (isSaved) services.push('qx:shorts:scratch:run-progress', { flow, made: true });
      return isSaved;
    },

    /** Returns whether a running flow was told to stop. */
    stop(payload: Asked): boolean {
      const flow = scratchFlowOf(payload?.flow) ?? '';
      scratchRuns.get(flow)?.controller.abort();
      // This check is synchronous, so that a run that starts right afterwards finds the stop.
      if (
        flow &&
        !scratchRuns.has(flow) &&
        payload?.ahead === true &&
        !existsSync(runPathOf(join(root, flow)))
      )
        scratchStopAhead.set(flow, Date.now());
      return scratchRuns.has(flow);
    },

    isMaking: () => scratchRuns.size > waitingFlows.size,
    isRunning: (flow?: string) => (flow === undefined ? scratchRuns.size > 0 : scratchRuns.has(flow)),
    /**
     * Continues the flows that were running when the application ended, while the server still keeps their results.
     * `mayStart` is asked only if there are any.
     */
    async continueAll(mayStart: () => Promise<boolean>): Promise<void> {
      const interrupted: string[] = [];
      for (const flow of await flowFoldersIn(root)) {
        const dir = join(root, flow);
        const isRecent = Date.now() - ((await modifiedAt(runPathOf(dir))) ?? 0) < SERVER_KEEP_MS;
        const status = isRecent && (await loadRun(dir))?.status;
        if (status === 'running') interrupted.push(flow);
        if (status === 'paused' && !scratchRuns.has(flow)) arriving.fetchLater(flow);
      }
      if (interrupted.length > 0 && (await mayStart()))
        for (const flow of interrupted) void joinScratchRun({ flow }, stored);
    },
    /** Stops all flows before the application quits. */
    stopAll(): void {
      for (const { controller } of scratchRuns.values()) controller.abort(QUITTING);
      arriving.stopAll();
    },
    idle: () => Promise.all([...[...scratchRuns.values()].map(({ answer }) => answer), arriving.idle()]),
  };
}
