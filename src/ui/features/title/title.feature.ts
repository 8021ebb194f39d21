import { Heading } from 'lucide-react';
import type { Feature } from '#ui/places/feature.ts';

declare module '#ui/places/feature.ts' {
  interface Slots {
    /** Under the title's lines. */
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
      aliases: ['타이틀', '문구', '글꼴', '폰트', '글씨체', '색', '테두리', 'title', 'font', 'color'],
      view: async () => (await import('./title-panel.tsx')).TitlePanel,
    },
  ],
};
