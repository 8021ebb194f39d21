import { Crop } from 'lucide-react';
import type { Feature } from '#ui/places/feature.ts';

export const feature: Feature = {
  tabs: [
    {
      id: 'layout',
      order: 500,
      name: '화면',
      icon: Crop,
      aliases: ['구도', '확대', '배경', '레이아웃', 'layout', 'zoom'],
      view: async () => (await import('./frame-panel.tsx')).FramePanel,
    },
  ],
};
