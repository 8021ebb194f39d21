import { Heading } from 'lucide-react';
import { LETTER_ALIASES } from '#ui/editor/controls/ko-editor.ts';
import type { Feature } from '#ui/places/feature.ts';
import { RENDER_ORDER } from '#ui/places/steps.ts';

declare module '#ui/places/feature.ts' {
  interface Slots {
    /** Below the title's lines. */
    'title-words': object;
  }
}

export const feature: Feature = {
  tabs: [
    {
      id: 'title',
      order: 300,
      name: '제목',
      icon: Heading,
      aliases: ['타이틀', '문구', ...LETTER_ALIASES, 'title'],
      view: async () => (await import('./title-panel.tsx')).TitlePanel,
    },
  ],
  parts: [
    {
      id: 'auto-title',
      slot: 'under-stage',
      order: 60,
      view: async () => (await import('./auto-title.ts')).AutoTitle,
    },
  ],
  renderSteps: [
    {
      id: 'title-place',
      order: RENDER_ORDER.title,
      pictureOnly: true,
      load: async () => (await import('./auto-title.ts')).placeTitles,
    },
  ],
};
