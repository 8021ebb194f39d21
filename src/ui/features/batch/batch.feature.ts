import { OFF_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import type { PaletteFacts } from '#ui/editor/controls/palette.ts';
import { makeJobs } from '#ui/editor/controls/workspace-actions.ts';
import { renderWhy } from '#ui/editor/films/make-jobs.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { selected } from '#ui/kit/state/store.ts';
import type { Feature } from '#ui/places/feature.ts';
import { NEW_CLIP_ORDER } from '#ui/places/steps.ts';
import { batchStore } from './batch-store.ts';
import { BATCH } from './ko-batch.ts';

declare module '#ui/places/feature.ts' {
  interface Slots {
    /** Buttons for a batch that has exported clips. `onLeave` closes its dialog. */
    'batch-done': { projectId: string; clipIds: readonly string[]; onLeave(): void };
  }
}

const views = () => import('./batch-views.tsx');
const actions = () => import('./batch-actions.ts');
const isShown = selected(batchStore, (view) => view.isShown);
const isPutAway = selected(batchStore, (view) => view.batch !== null && !view.isShown);

function exportAllWhy({ project }: PaletteFacts): string | null {
  const { batch } = batchStore.get();
  if (batch && batch.phase !== 'done') return BATCH.busy;
  if (makeJobs.get().running) return OFF_TEXTS.busy;
  return renderWhy(project, project.clips.find(({ segments }) => segments.length > 0) ?? null);
}

async function readUnmade() {
  const unmade = await qxDesktop!.shorts.unmadeClips.get();
  if (unmade) await (await import('./unmade-clips.ts')).offerUnmade(batchStore, qxDesktop!, unmade);
}

export const feature: Feature = {
  startUp: [{ id: 'batch', order: 300, waits: 'idle', run: readUnmade }],
  dialogs: [{ id: 'batch', order: 200, when: isShown, view: async () => (await views()).BatchDialog }],
  parts: [
    {
      id: 'batch',
      order: 50,
      slot: 'top-bar',
      when: isPutAway,
      view: async () => (await views()).BatchButton,
    },
  ],
  newClipSteps: [
    { id: 'export', order: NEW_CLIP_ORDER.export, load: async () => (await actions()).exportNowStep },
  ],
  controls: [
    {
      id: 'exportAll',
      order: 504,
      name: BATCH.exportAll,
      group: 'make',
      aliases: ['전부 내보내기', '모두 내보내기', '한꺼번에', '일괄', 'export all', 'batch'],
      inExportMenu: true,
      when: selected(editor, ({ project }) => project.clips.length > 1),
      why: exportAllWhy,
      reads: [makeJobs, batchStore],
      run: async () => (await actions()).exportAll(),
    },
  ],
};
