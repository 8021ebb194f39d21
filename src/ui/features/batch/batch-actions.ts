import { makeJobs } from '#ui/editor/controls/workspace-actions.ts';
import { activity } from '#ui/editor/project/activity.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { timing } from '#ui/editor/timing/timing.ts';
import { pushNotices } from '#ui/features/inbox/inbox-store.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import type { NewClipStep } from '#ui/places/steps.ts';
import { createBatchRunner } from './batch-runner.ts';
import { batchStore, isOtherBatchRunning } from './batch-store.ts';
import { BATCH } from './ko-batch.ts';
import { rememberUnmade } from './unmade-clips.ts';

export const batchRunner = createBatchRunner({
  store: batchStore,
  editor,
  timing,
  bridge: () => qxDesktop!,
  pushNotices,
  onMoved: makeJobs.followMove,
});
rememberUnmade(batchStore, (unmade) => void qxDesktop!.shorts.unmadeClips.note(unmade).catch(() => {}));
batchStore.subscribe(() => activity.set({ isInBatch: (batchStore.get().batch?.phase ?? 'done') !== 'done' }));

/** Makes all clips, in the size and quality that the export menu shows for the open one. */
export async function exportAll(): Promise<void> {
  const { project, clip } = editor.get();
  const { renderQuality = null, videoFidelity = null } = clip!.design;
  const design = { renderQuality, videoFidelity };
  editor.dispatchAll(project.clips.map(({ id: clipId }) => ({ type: 'set-design', clipId, design })));
  await batchRunner.ask(editor.get().project);
}

function refuse(text: string): false {
  editor.say(text, { tone: 'fail' });
  return false;
}

/** For "make now": asks for the export folder before any clip is created. */
export const exportNowStep: NewClipStep = {
  async allows({ exportNow }) {
    if (!exportNow) return true;
    if (isOtherBatchRunning(batchStore.get(), editor.get().project.id)) return refuse(BATCH.busy);
    const answer = await qxDesktop!.shorts.exportFolder.ensure().catch(() => null);
    if (!answer || answer.ok) return true;
    return !('canceled' in answer) && refuse(reasonText('unwritable'));
  },

  start({ project, clipIds }, { exportNow, existingClipIds = [], translate }) {
    if (exportNow)
      void batchRunner.ask(project, [...clipIds, ...existingClipIds], translate?.language ?? null);
  },
};
