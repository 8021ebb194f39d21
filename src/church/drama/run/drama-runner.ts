/** Runs the dramas one at a time. After a stop or a failure, a run continues only when the user resumes it. */
import { obstacleFor } from '#ai/create/until-settled.ts';
import type { countDown } from '#kit/count-down.ts';
import { createKeyedQueue } from '#kit/keyed-queue.ts';
import type { Patience } from '#kit/patience.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import type { RemovedProject } from '#projects/project-removal.ts';
import { createArriving } from '#server/orders/arriving.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import { type DramaItem, type DramaProgress, type DramaRun, MAX_EPISODES } from '../drama-types.ts';
import { itemOf } from '../page-fields.ts';
import { callStep } from './call-step.ts';
import { type EpisodeServices, type EpisodeWork, Stop, stopReasonOf } from './episode-work.ts';
import { completeRedraws, redrawNow } from './redraw.ts';
import { createRunStore, RUN_VERSION } from './run-store.ts';
import { runItem } from './stages.ts';
import { sentSteps, takeSceneBack } from './steps.ts';
import { materialOf, runSummary, sourcesOf } from './summaries.ts';

const CAST_WAIT_MS = 60_000;
/** Why a run is paused when the application ends. */
const CLOSED = 'closed';

interface DramaRunnerDeps extends EpisodeServices {
  dir: string;
  windowSeen(): boolean;
  countDown: typeof countDown;
  /** How often it looks for clips that nobody waits for. */
  fetching?: Pick<Patience, 'firstMs' | 'longestMs'>;
  notify(text: string): unknown;
  onProgress(event: DramaProgress): void;
}

function pause(run: DramaRun, reason: string): void {
  run.status = 'paused';
  run.stopReason = reason;
  for (const item of run.items) if (item.status === 'running') item.status = 'paused';
}

const editKey = (runId: string, index: number) => `${runId} ${index}`;

/** An error in a listener must not stop a run. */
function quietly(tell: () => unknown): void {
  try {
    tell();
  } catch {}
}

export function createDramaRunner(deps: DramaRunnerDeps) {
  const { makeId } = deps;
  const store = createRunStore(deps.dir);
  const inDriveOrder = createSerialQueue();
  const edits = createKeyedQueue();
  /** Ids of running and waiting runs. An id occurs once for each time that the run was started. */
  const driven: string[] = [];
  /** Ids of stopped runs. Only resuming removes an id, so a stop also applies to a run that hasn't started yet. */
  const stopped = new Set<string>();
  /** The running drives and redraws with their runs. */
  const underWay = new Map<AbortController, string>();
  /** The latest edit of each episode. */
  const latestEdits = new Map<string, Promise<unknown>>();
  const castWaits = new Map<string, () => void>();
  let isQuitting = false;
  const tell = (event: DramaProgress) => quietly(() => deps.onProgress(event));

  const workOn = (run: DramaRun, index: number, signal: AbortSignal): EpisodeWork => ({
    ...deps,
    run,
    item: run.items[index]!,
    dir: store.episodeDir(run, index),
    save: () => store.writeRun(run),
    tell: (progress) => tell({ runId: run.id, item: index, ...progress }),
    signal,
    waits: {
      obstacle: () => obstacleFor(run.account, deps.account()),
      onWait: (reason) => reason && tell({ runId: run.id, item: index, step: 'wait', done: 0, total: 1 }),
      patience: deps.patience,
    },
  });

  /**
   * Fetches the clips that the server has begun for a run while nobody works on it. Anything else might be ordered by
   * asking for it, so that waits until the user goes on.
   */
  const arriving = createArriving(async (runId, signal) => {
    const run = await store.readRun(runId);
    // Whoever works on it asks again afterwards.
    if (!run || [...underWay.values()].includes(runId)) return true;
    const begun = (item: DramaItem) => sentSteps(item, deps.now()).filter(({ jobId }) => jobId);
    const fetching = run.items.flatMap((item, index) => {
      const work = workOn(run, index, signal);
      const quiet: EpisodeWork = { ...work, tell() {}, waits: { ...work.waits, onWait() {} } };
      return begun(item).map((step) => callStep(quiet, step));
    });
    // One that the server is still busy with doesn't hold up the others.
    await Promise.allSettled(fetching);
    return !run.items.some((item) => begun(item).length > 0);
  }, deps.fetching);

  async function stoppable<Result>(runId: string, work: (signal: AbortSignal) => Promise<Result>) {
    const stop = new AbortController();
    if (isQuitting) stop.abort(CLOSED);
    underWay.set(stop, runId);
    return work(stop.signal).finally(() => {
      underWay.delete(stop);
      arriving.fetchLater(runId);
    });
  }

  /** Gives a user who is present time to look at the portraits before every scene is drawn from them. */
  async function castWait(work: EpisodeWork): Promise<void> {
    const { run, item, signal } = work;
    const total = item.plan!.cast.length;
    if (item.castOk || total === 0 || signal.aborted) return;
    // Somebody else can't go on with it, so he isn't asked.
    if (work.waits.obstacle() === 'account') throw new Stop('account');
    if (!deps.windowSeen()) return;
    const acceptance = new AbortController();
    const look = {
      signal: AbortSignal.any([signal, acceptance.signal]),
      onTick: (waitMs: number) => work.tell({ step: 'cast', castWait: true, done: total, total, waitMs }),
    };
    castWaits.set(run.id, () => acceptance.abort());
    const key = editKey(run.id, run.items.indexOf(item));
    let edit: Promise<unknown> | undefined;
    do {
      edit = latestEdits.get(key);
      // The scenes need a portrait that is being drawn again, and the user may look at that one, too.
      await edit?.catch(() => {});
      await deps.countDown(CAST_WAIT_MS, look);
    } while (edit !== latestEdits.get(key));
    castWaits.delete(run.id);
    // Who stops the run hasn't accepted the portraits.
    if (signal.aborted) throw new Stop('canceled');
    item.castOk = true;
    await work.save();
  }

  function castOk(runId: string): boolean {
    castWaits.get(runId)?.();
    return castWaits.delete(runId);
  }

  /** The user thinks about another portrait, so the look at the cast begins anew once it is over. */
  function lookOn(runId: string, index: number): boolean {
    const key = editKey(runId, index);
    if (castWaits.has(runId)) latestEdits.set(key, Promise.allSettled([latestEdits.get(key)]));
    return castWaits.has(runId);
  }

  async function drive(run: DramaRun, signal: AbortSignal): Promise<void> {
    // A second resume may have waited until the first one finished the run.
    if (run.status === 'done') return;
    await arriving.stop(run.id);
    try {
      if (stopped.has(run.id)) throw new Stop('canceled');
      run.status = 'running';
      run.stopReason = null;
      await store.writeRun(run);
      for (const [index, { status }] of run.items.entries()) {
        if (status === 'done' || status === 'failed') continue;
        if (signal.aborted || stopped.has(run.id)) throw new Stop('canceled');
        await runItem(workOn(run, index, signal), castWait);
      }
      const done = run.items.filter(({ status }) => status === 'done');
      const status = done.length === run.items.length ? 'done' : done.length > 0 ? 'partial' : 'failed';
      Object.assign(run, { status, stopReason: null });
      await store.writeRun(run);
      tell({ runId: run.id, step: 'all', status });
      if (done[0]) quietly(() => deps.notify(`설교 드라마가 다 됐어요 · ${done[0]!.title}`.trim()));
    } catch (error) {
      const isClosed = signal.reason === CLOSED && !stopped.has(run.id);
      const reason = isClosed ? CLOSED : stopReasonOf(error);
      pause(run, reason);
      await store.writeRun(run).catch(() => {});
      tell({ runId: run.id, step: 'paused', reason });
    }
  }

  const leave = (runId: string) => void driven.splice(driven.indexOf(runId), 1);
  const enqueue = (run: DramaRun) =>
    void inDriveOrder(() =>
      stoppable(run.id, (signal) => drive(run, signal)).finally(() => leave(run.id)),
    ).catch(() => {});

  /** Calls of `made`, `redraw` and `rebuild` for one run wait for each other, but not for the run itself. */
  function inOrder<Answer>(
    runId: string,
    index: number,
    edit: (work: EpisodeWork | null) => Promise<Answer>,
  ) {
    const answer = stoppable(runId, (signal) =>
      edits.inTurn(runId, async () => {
        await arriving.stop(runId);
        const run = await store.readRun(runId);
        const work = run?.items[index] ? workOn(run, index, signal) : null;
        return edit(work).catch(async (error) => {
          await work?.save().catch(() => {});
          return failed(stopReasonOf(error));
        });
      }),
    );
    latestEdits.set(editKey(runId, index), answer);
    return answer;
  }

  const joined = async (work: EpisodeWork): Promise<OkAnswer<{ video: string }>> =>
    (await completeRedraws(work)) ? { ok: true, video: work.item.video! } : failed('build');

  /** Joins the video again, with everything that was redrawn for it, or with what a scene showed before. */
  const rebuild = (runId: string, index: number, scene?: number) =>
    inOrder(runId, index, async (work) => {
      if (work?.item.status !== 'done') return failed('invalid');
      if (scene !== undefined && !takeSceneBack(work.item, scene, deps.now())) return failed('invalid');
      return joined(work);
    });

  return {
    async start(asked: readonly unknown[]): Promise<OkAnswer<{ runId: string }>> {
      const episodes = asked.slice(0, MAX_EPISODES).map(itemOf);
      if (episodes.length === 0 || !episodes.every((episode) => episode !== null)) return failed('invalid');
      const items = episodes.map(
        (episode): DramaItem => ({
          ...episode,
          planReq: makeId(),
          planStatus: 'todo',
          plan: null,
          planToken: null,
          steps: [],
          status: 'todo',
          castOk: false,
        }),
      );
      const run: DramaRun = {
        v: RUN_VERSION,
        id: makeId(),
        createdAt: deps.now(),
        account: deps.account() ?? undefined,
        status: 'running',
        stopReason: null,
        items,
      };
      // The id is added before the record is written. Otherwise a listing at this moment would take the run for one
      // from an earlier start.
      driven.push(run.id);
      await store.add(run).catch((error) => {
        leave(run.id);
        throw error;
      });
      enqueue(run);
      return { ok: true, runId: run.id };
    },

    castOk,
    lookOn,

    /** Resuming gets the results of requests that were already sent. */
    async stop(runId: string): Promise<void> {
      stopped.add(runId);
      for (const [stop, id] of underWay) if (id === runId) stop.abort();
      // The run may end only much later, and the application before it.
      const run = await store.readRun(runId);
      if (run?.status !== 'running' || !stopped.has(runId)) return;
      run.stopReason = 'canceled';
      await store.writeRun(run).catch(() => {});
    },

    stopAll(): void {
      isQuitting = true;
      arriving.stopAll();
      for (const stop of underWay.keys()) stop.abort(CLOSED);
    },

    async resume(runId: string): Promise<OkAnswer> {
      stopped.delete(runId);
      const run = await store.readRun(runId);
      if (!run || run.status === 'done') return { ok: false };
      // It may have to wait for its turn, and must not look paused until then.
      Object.assign(run, { status: 'running', stopReason: null });
      driven.push(runId);
      enqueue(run);
      return { ok: true };
    },

    /** Fetches the clips that the server has begun before the application was closed. */
    async fetchClips(): Promise<void> {
      for (const run of await store.readable()) arriving.fetchLater(run.id);
    },

    /** Returns the newest run first. */
    async list() {
      const runs = await store.readable();
      const summaries = await Promise.allSettled(
        runs.map(async (run) => {
          if (run.status === 'running' && !driven.includes(run.id)) {
            pause(run, run.stopReason ?? CLOSED);
            await store.writeRun(run).catch(() => {});
          }
          // Its own user is back.
          const isMine = run.stopReason === 'account' && !obstacleFor(run.account, deps.account());
          const shown = isMine ? { ...run, stopReason: 'canceled' } : run;
          return runSummary(shown, (index) => store.episodeDir(run, index), deps.now());
        }),
      );
      // A damaged record is skipped, so that the others are still listed.
      return summaries
        .flatMap((summary) => (summary.status === 'fulfilled' ? summary.value : []))
        .sort((one, other) => other.createdAt - one.createdAt);
    },

    async material(runId: string, index: number) {
      const item = (await store.readRun(runId))?.items[index];
      return item?.status === 'done' ? materialOf(item) : null;
    },

    /**
     * The project now contains the text, so it is deleted from the record. A redraw for which this waits may make a newer
     * video than the project has.
     */
    made: (runId: string, index: number, projectId: unknown, video = '') =>
      inOrder(runId, index, async (work): Promise<OkAnswer> => {
        if (work?.item.status !== 'done' || typeof projectId !== 'string' || !projectId) return { ok: false };
        const { item } = work;
        item.projectMade = projectId;
        item.projectVideo = video || item.video;
        item.segment = { words: [], sentences: [], seconds: item.segment.seconds };
        await work.save();
        return { ok: true };
      }),

    /** Takes the words back from a project that was deleted, since nobody else may have them. */
    async projectRemoved({ id, project }: RemovedProject): Promise<void> {
      const transcript = project && normalizeProject(project)?.transcript;
      if (!transcript) return;
      for (const run of await store.readable())
        for (const [index, { projectMade }] of run.items.entries())
          if (projectMade === id)
            await inOrder(run.id, index, async (work) => {
              const { words, sentences } = transcript;
              work!.item.segment = { words, sentences, seconds: work!.item.segment.seconds };
              await work!.save();
              return { ok: true };
            });
    },

    redraw: (runId: string, index: number, what: unknown, at: unknown, note = '') =>
      inOrder(runId, index, async (work) => (work ? redrawNow(work, what, at, note) : failed('invalid'))),

    rebuild,

    /** Rejects when the files in use can't be determined. */
    async usedSources() {
      const used: string[] = [];
      for (const run of await store.all())
        for (const [index, item] of run.items.entries()) {
          const isKept =
            item.status !== 'failed' && (await deps.keepSound(item, store.episodeDir(run, index)));
          used.push(...sourcesOf(item, isKept));
        }
      return used;
    },
    isDriving: () => driven.length > 0,
    idle: () => arriving.idle().then(store.idle),
  };
}
