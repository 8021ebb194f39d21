// Runs a batch export from the button press to the last file. Payloads are built when a run starts, so the user can go
// on editing.
import type { QxDesktop } from '#bridge/contract.ts';
import type { BatchFailure } from '#exports/batch/requests.ts';
import { aborted } from '#kit/stoppable.ts';
import { clamp } from '#shared/numbers.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { Project } from '#shared/project/project-types.ts';
import { MAKE_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { type BakeBridge, createBake, libraryRecord } from '#ui/editor/films/bake.ts';
import type { Editor } from '#ui/editor/project/editor-store.ts';
import type { FilmTiming } from '#ui/editor/timing/timing.ts';
import type { InboxNotice } from '#ui/features/inbox/inbox-store.ts';
import { renderNotices } from '#ui/features/inbox/render-notices.ts';
import type { Store } from '#ui/kit/state/store.ts';
import { reasonText, rejectionText } from '#ui/kit/words/ko-reasons.ts';
import { reportFailure } from '#ui/places/report-failure.ts';
import {
  askBatch,
  type BatchState,
  type FailedClip,
  isStopped,
  type MadeClip,
  type RunResult,
  settleBatch,
  stopBatch,
  stoppedClip,
} from './batch-state.ts';
import { type BatchView, cardsOf, isCutShort, isOtherBatchRunning, NO_BATCH } from './batch-store.ts';
import { createFolderChange } from './folder-change.ts';
import { BATCH } from './ko-batch.ts';

type BatchBridge = BakeBridge & {
  shorts: Pick<
    QxDesktop['shorts'],
    'renderBatch' | 'renderBatchStop' | 'onRenderProgress' | 'onRenderBatchItem' | 'exportFolder'
  >;
};

export interface BatchRunnerOptions {
  store: Store<BatchView>;
  editor: Editor;
  timing: FilmTiming;
  bridge: () => BatchBridge;
  pushNotices(notices: readonly InboxNotice[]): void;
  /** Called when a finished file has moved to another place. */
  onMoved(move: { from: string; to: string; url: string }): void;
}

const BUSY = { text: BATCH.busy, failed: true };

const sentenceOf = (error: unknown) => rejectionText(error, MAKE_TEXTS.unknownFailure);

const failedClipOf = ({ candidateId = '', reason, detail }: Omit<BatchFailure, 'index'>): FailedClip =>
  reason === 'stopped' ? stoppedClip(candidateId) : { clipId: candidateId, detail: sentenceOf(detail) };

export function createBatchRunner({
  store,
  editor,
  timing,
  bridge,
  pushNotices,
  onMoved,
}: BatchRunnerOptions) {
  const bake = createBake(editor, bridge);
  let lastKey = 0;
  /** Stops the preparation of the current run. The core stops the export itself. */
  let preparing = new AbortController();
  /** The project when each clip was last asked for, if it was open. The film shows the clip as it was then. */
  const seen = new Map<string, Project | null>();
  const newKey = () => {
    lastKey = Math.max(lastKey + 1, Date.now());
    return lastKey;
  };
  const patch = (change: Partial<BatchState>) => store.set({ batch: { ...store.get().batch!, ...change } });
  const addLive = ({ done = [], failed = [] }: Partial<RunResult>) => {
    const { live } = store.get();
    store.set({ live: { done: [...live.done, ...done], failed: [...live.failed, ...failed] } });
  };

  /**
   * Returns null when nothing was exported: the user closed the folder dialog, or the core is busy with another batch.
   */
  const render = async (project: Project, clipIds: string[], runKey: number): Promise<RunResult | null> => {
    const { shorts } = bridge();
    const library = clipIds.map((clipId) => libraryRecord(project, clipId));
    const madeOf = (
      clipId: string,
      { outputPath, outputUrl }: Pick<MadeClip, 'outputPath' | 'outputUrl'>,
    ): MadeClip => {
      const { digest, choices } = library.find((record) => record.clipId === clipId)!;
      return { clipId, digest, choices, outputPath, outputUrl };
    };
    const showProgress = (index: number, percent: number | null) => {
      const clipId = clipIds[index];
      if (clipId) store.set({ progress: { clipId, at: index + 1, total: clipIds.length, percent } });
    };
    const ends = [
      shorts.onRenderProgress(({ runKey: key, percent, index, count }) => {
        if (key === runKey) showProgress(index, clamp(percent * count - index * 100, 0, 100));
      }),
      shorts.onRenderBatchItem((item) => {
        if (item.runKey !== runKey) return;
        const record = library[item.index]!;
        if (item.ok) {
          addLive({ done: [madeOf(record.clipId, item)] });
          void bake.noteExported(record);
        } else addLive({ failed: [failedClipOf(item)] });
        showProgress(item.index + 1, null);
      }),
    ];
    try {
      patch({ phase: 'running' });
      showProgress(0, null);
      const answer = await shorts.renderBatch({
        items: clipIds.map((clipId) => buildPayload(project, clipId)!),
        folder: 'remembered',
        numbers: clipIds.map((clipId) => project.clips.findIndex(({ id }) => id === clipId) + 1),
        runKey,
        library,
        projectId: project.id,
      });
      store.set({ note: !answer.canceled && answer.busy ? BUSY : null });
      if (answer.canceled || answer.busy) return null;
      return {
        done: answer.results.map(({ candidateId = '', aiLabel, warnings, ...film }) => ({
          ...madeOf(candidateId, film),
          aiLabel,
          warnings,
        })),
        failed: answer.failed.map(failedClipOf),
        folder: answer.outputDirectory,
      };
    } finally {
      for (const end of ends) end();
    }
  };

  const make = async (
    { projectId, asked, key, translate }: BatchState,
    signal: AbortSignal,
  ): Promise<RunResult | null> => {
    if (asked.some((clipId) => timing.pendingFor(projectId, clipId))) {
      store.set({ note: { text: MAKE_TEXTS.waiting } });
      await timing.settled(projectId, asked, signal);
      if (signal.aborted) return null;
      store.set({ note: null });
    }
    const opened = await bake.projectAsSeen(projectId, seen);
    if (signal.aborted) return null;
    if (!opened) throw new Error(reasonText('not-found'));
    const cutIdsOf = (project: Project) =>
      cardsOf(project).flatMap(({ clipId }) => (asked.includes(clipId) ? clipId : []));
    const { project, held } = await bake.prepareClipsForBake(opened, cutIdsOf(opened), {
      signal,
      translateTo: translate,
      onTranslating(at, total) {
        if (signal.aborted) return;
        patch({ phase: 'translating' });
        store.set({ progress: { clipId: '', at, total, percent: null } });
      },
      onLooking(clipId) {
        if (signal.aborted) return;
        patch({ phase: 'preparing' });
        store.set({ progress: { clipId, at: 1, total: asked.length, percent: null } });
      },
    });
    if (signal.aborted) return null;
    const ready = cutIdsOf(project).filter((clipId) => !(clipId in held));
    const left = asked
      .filter((id) => !ready.includes(id))
      .map((clipId) => ({ clipId, detail: held[clipId] ?? BATCH.gone }));
    addLive({ failed: left });
    const result = ready.length > 0 ? await render(project, ready, key) : { done: [], failed: [] };
    return result && { ...result, failed: [...left, ...result.failed] };
  };

  const tell = ({ projectId, key: runKey }: BatchState, { done, failed: unmade }: RunResult) => {
    const failed = unmade.filter((clip) => !isStopped(clip));
    const title = store.get().cards.find(({ clipId }) => clipId === (done[0] ?? failed[0])?.clipId)?.title;
    const run = {
      projectId,
      runKey,
      made: done.length,
      failed: failed.length,
      why: failed[0]?.detail,
      title,
    };
    pushNotices(renderNotices(run, Date.now()));
  };

  const runWaiting = async (): Promise<void> => {
    const run = store.get().batch;
    if (run?.phase !== 'waiting') return;
    patch({ phase: 'preparing' });
    preparing = new AbortController();
    const { signal } = preparing;
    // Nobody waits for a request that is under way. Its result is still laid into the project.
    const stopped = aborted(signal).then((): RunResult => ({ done: [], failed: run.asked.map(stoppedClip) }));
    const result = await Promise.race([stopped, make(run, signal)]).catch((error: unknown): RunResult => {
      reportFailure('batch', error);
      const { done } = store.get().live;
      const unmade = run.asked.filter((id) => !done.some(({ clipId }) => clipId === id));
      return { done, failed: unmade.map((clipId) => ({ clipId, detail: sentenceOf(error) })) };
    });
    const { live, progress } = NO_BATCH;
    const batch = settleBatch(store.get().batch, run.key, result ? run.asked : [], result ?? live, newKey());
    const isEmpty = batch?.phase === 'done' && batch.done.length + batch.failed.length === 0;
    store.set(isEmpty && !store.get().note ? NO_BATCH : { batch, live, progress });
    if (result) tell(run, result);
    await runWaiting();
  };

  const start = (projectId: string, clipIds: readonly string[], language?: string | null) => {
    const { project } = editor.get();
    for (const clipId of clipIds) seen.set(clipId, project.id === projectId ? project : null);
    store.set({
      batch: askBatch(store.get().batch, projectId, clipIds, newKey(), language),
      note: null,
      isShown: true,
    });
    return runWaiting();
  };

  return {
    /**
     * Exports the given clips, or all. After a stopped batch, offers the remaining ones. Clips without a cut are
     * skipped.
     */
    async ask(project: Project, wanted?: readonly string[], language?: string | null): Promise<void> {
      if (isOtherBatchRunning(store.get(), project.id)) {
        return store.set({ note: BUSY, isShown: true });
      }
      if (!wanted && isCutShort(store.get(), project.id)) return store.set({ isShown: true });
      const cards = cardsOf(project);
      const clipIds = cards.map(({ clipId }) => clipId).filter((id) => wanted?.includes(id) ?? true);
      if (clipIds.length === 0) return;
      store.set({ cards });
      await start(project.id, clipIds, language);
    },

    retry: (clipIds: readonly string[]) => start(store.get().batch!.projectId, clipIds),

    stop(): void {
      const { batch } = store.get();
      store.set({ batch: stopBatch(batch) });
      if (batch?.phase === 'running')
        bridge()
          .shorts.renderBatchStop()
          .catch(() => {});
      else {
        store.set({ note: null });
        preparing.abort();
      }
    },

    /** Hides the dialog. The batch stays available, whether it runs or has ended. */
    putAway: () => store.set({ isShown: false }),

    forget: () => store.set(NO_BATCH),

    changeExportFolder: createFolderChange({ store, bridge, onMoved }),
  };
}
