import { Wrench } from 'lucide-react';
import type { Feature } from '#ui/places/feature.ts';

export const feature: Feature = {
  screens: [
    {
      id: 'tools',
      order: 240,
      pageClass: 'page-tools',
      row: { name: '도구', icon: Wrench, help: '영상을 줄이고 바꾸고 자르고, 썸네일을 만들어요' },
      view: async () => (await import('./tools-screen.tsx')).ToolsScreen,
    },
  ],
};
