import { CircleHelp } from 'lucide-react';
import type { Feature } from '#ui/places/feature.ts';

export const feature: Feature = {
  screens: [
    {
      id: 'guide',
      order: 302,
      row: { name: '가이드', icon: CircleHelp, help: '쓰는 법과 잘 안될 때 할 일' },
      view: async () => (await import('./guide-screen.tsx')).GuideScreen,
    },
  ],
};
