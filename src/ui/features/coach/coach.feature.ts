import { editor } from '#ui/editor/project/editor-store.ts';
import type { Feature } from '#ui/places/feature.ts';
import { COACH_TEXTS } from './ko-coach.ts';

export const feature: Feature = {
  parts: [{ id: 'tours', slot: 'editor', order: 900, view: async () => (await import('./tours.tsx')).Tours }],
  controls: [
    {
      id: 'tourAgain',
      order: 390,
      name: COACH_TEXTS.again,
      group: 'edit',
      aliases: ['도움말', '사용법', '튜토리얼', 'help'],
      async run() {
        const { coach } = await import('./coach.ts');
        editor.openTab('script');
        coach.restart();
      },
    },
  ],
};
