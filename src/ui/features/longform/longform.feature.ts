import { ListChecks } from 'lucide-react';
import { editor } from '#ui/editor/project/editor-store.ts';
import { selected } from '#ui/kit/state/store.ts';
import type { Feature } from '#ui/places/feature.ts';

export const feature: Feature = {
  tabs: [
    {
      id: 'review',
      order: 150,
      name: '검토',
      icon: ListChecks,
      aliases: ['군말', '챕터', '다듬기', 'review'],
      when: selected(editor, ({ clip }) => clip?.plan !== undefined),
      view: async () => (await import('./review-panel.tsx')).ReviewPanel,
    },
  ],
};
