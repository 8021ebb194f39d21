import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import { reportFailure } from '#ui/places/report-failure.ts';
import type { BatchRunnerOptions } from './batch-runner.ts';
import { BATCH } from './ko-batch.ts';

/** Returns the function that changes the export folder, and moves the batch's finished files there. */
export function createFolderChange({
  store,
  bridge,
  onMoved,
}: Pick<BatchRunnerOptions, 'store' | 'bridge' | 'onMoved'>) {
  return async (): Promise<void> => {
    const { projectId, done: before } = store.get().batch!;
    store.set({ isMoving: true, note: null });
    const answer = await bridge()
      .shorts.exportFolder.change({ move: before.map(({ outputPath }) => outputPath) })
      .catch((error: unknown) => {
        reportFailure('export folder', error);
        return { ok: false, reason: 'failed' } as const;
      });
    store.set({ isMoving: false });
    if (answer.ok) answer.moved.forEach(onMoved);
    const { batch } = store.get();
    if (batch?.projectId !== projectId || 'canceled' in answer) return;
    if (!answer.ok) {
      const text =
        'busy' in answer ? BATCH.busy : reasonText(answer.reason === 'invalid' ? 'unwritable' : 'failed');
      return store.set({ note: { text, failed: true } });
    }
    const done = batch.done.map((clip) => {
      const move = answer.moved.find(({ from }) => from === clip.outputPath);
      return move ? { ...clip, outputPath: move.to, outputUrl: move.url } : clip;
    });
    store.set({ batch: { ...batch, done, folder: answer.folder } });
    const left = answer.failed.length;
    store.set({
      note:
        left > 0 ? { text: BATCH.notMoved(left), failed: true } : { text: BATCH.folderChanged(answer.name) },
    });
  };
}
