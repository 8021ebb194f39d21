// The core runs one photo job at a time. Background preparation yields to what the user asks for.
import { frameSizeOf } from '#church/photo/frame-size.ts';
import type { PhotoProgress } from '#church/photo/requests.ts';
import { answered, church } from '#ui/features/church-thumbs/core-calls.ts';
import { createPace } from '#ui/kit/state/pace.ts';
import type { Store } from '#ui/kit/state/store.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import { type Job, planOf, type WorkState } from './state.ts';

/** A clip's range that hasn't changed for this long is treated as final. */
const SETTLED_MS = 3000;

const cancel = () => answered(church().photoCancel());

export function createJobs(store: Store<WorkState>, runIdNow: () => string | undefined) {
  let preparing: Promise<unknown> | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const show = (change: Partial<Job>) => store.set({ job: { ...store.get().job!, ...change } });

  /**
   * Extracts the frames of the selected clip in advance. Others aren't prepared, because frames are large and stay on
   * disk until the run ends.
   */
  function prepare(): void {
    const state = store.get();
    const [runId, plan] = [runIdNow(), planOf(state)];
    const cell = plan?.scenes.flatMap(({ media }) => media).find(({ id }) => id === state.picked);
    if (state.job || preparing || !runId || !plan || !cell?.clip) return;
    const request = { runId, id: cell.id, ...cell.clip, ...frameSizeOf(cell, plan) };
    preparing = answered(church().photoClipFrames(request)).then(() => {
      preparing = null;
    });
  }

  return {
    show,
    prepareSoon(): void {
      clearTimeout(timer);
      timer = setTimeout(prepare, SETTLED_MS);
    },

    /**
     * While another job runs, the user is told so, and the result is null. `before` counts the steps that earlier requests of this job have finished.
     */
    async run<Answer>(
      stage: PhotoProgress['stage'],
      total: number,
      job: (progress: { before: number }) => Promise<Answer>,
    ): Promise<Answer | null> {
      if (store.get().job) {
        store.set({ notice: { text: reasonText('busy') } });
        return null;
      }
      store.set({ job: { stage, done: 0, total, endsAt: null, isStopping: false }, notice: null });
      const progress = { before: 0 };
      const pace = createPace();
      const unsubscribe = church().onPhotoProgress((told) => {
        // The user may have pressed stop before the core had started, so the stop is sent again.
        if (store.get().job?.isStopping) void cancel();
        if (told.stage === 'join') return show({ stage: 'join', done: total, endsAt: null });
        const done = progress.before + told.done;
        // The time before the first step includes opening windows, so it isn't used to estimate the pace.
        show({ done, endsAt: done > 0 ? pace({ done, of: total }) : null });
      });
      try {
        if (preparing) await Promise.all([preparing, cancel()]);
        return await job(progress);
      } finally {
        unsubscribe();
        store.set({ job: null });
      }
    },

    stop(): void {
      if (!store.get().job) return;
      show({ isStopping: true });
      void cancel();
    },
  };
}
