import { editorDialog } from '#ui/editor/controls/editor-dialog.ts';
import { renderWhy } from '#ui/editor/films/make-jobs.ts';
import type { Feature } from '#ui/places/feature.ts';

const dialog = editorDialog('capcut', async () => (await import('./capcut-dialog.tsx')).CapcutDialog);

export const feature: Feature = {
  parts: [dialog.part],
  controls: [
    {
      id: 'capcut',
      order: 580,
      name: 'CapCut으로 보내기',
      group: 'make',
      aliases: ['캡컷', 'capcut'],
      inExportMenu: true,
      why: ({ project, clip }) => renderWhy(project, clip),
      run: dialog.open,
    },
  ],
};
