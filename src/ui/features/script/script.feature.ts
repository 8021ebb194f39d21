import { ScrollText } from 'lucide-react';
import { editor } from '#ui/editor/project/editor-store.ts';
import { EDITOR_TIP_COPY } from '#ui/features/coach/ko-coach.ts';
import type { Feature } from '#ui/places/feature.ts';
import { findWish } from './find-wish.ts';
import { SCRIPT_TEXTS } from './ko-script.ts';

export const feature: Feature = {
  tabs: [
    {
      id: 'script',
      order: 100,
      name: '대본',
      icon: ScrollText,
      aliases: ['글', '말', '대사', 'script'],
      // The editor opens with this tab, so its tour comes first.
      tour: [
        { target: 'p:has(> [data-token])', text: EDITOR_TIP_COPY.script },
        { target: 'label:has(> [aria-label="말로 고치기"])', text: EDITOR_TIP_COPY.say },
        { target: 'header button:has([data-ai-scenes])', text: EDITOR_TIP_COPY.another },
      ],
      view: async () => (await import('./script-panel.tsx')).ScriptPanel,
    },
  ],
  controls: [
    {
      // Replaces the browser's search, which would find only the rendered lines.
      id: 'findInScript',
      order: 335,
      name: SCRIPT_TEXTS.find,
      group: 'edit',
      aliases: ['검색', 'find', 'search'],
      keys: ['⌘F'],
      inFields: true,
      tellsWhy: true,
      why: ({ project, clip }) =>
        project.transcript || clip?.segments.some(({ captions }) => captions.length > 0)
          ? null
          : SCRIPT_TEXTS.unheard,
      run() {
        editor.openTab('script');
        findWish.set({ isWished: true });
      },
    },
  ],
};
