import { editorDialog } from '#ui/editor/controls/editor-dialog.ts';
import { renderWhy } from '#ui/editor/films/make-jobs.ts';
import type { Feature } from '#ui/places/feature.ts';

const dialog = editorDialog('carousel', async () => (await import('./carousel-dialog.tsx')).CarouselDialog);

export const feature: Feature = {
  parts: [dialog.part],
  controls: [
    {
      id: 'carousel',
      order: 540,
      name: '사진 묶음 만들기',
      group: 'make',
      aliases: ['캐러셀', '카드뉴스', '사진', '인스타', 'carousel', 'png'],
      inExportMenu: true,
      why: ({ project, clip }) => renderWhy(project, clip),
      run: dialog.open,
    },
  ],
};
