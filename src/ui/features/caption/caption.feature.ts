import { Captions } from 'lucide-react';
import type { Feature } from '#ui/places/feature.ts';

export const feature: Feature = {
  tabs: [
    {
      id: 'caption',
      order: 400,
      name: '자막',
      icon: Captions,
      aliases: ['글자', '서브타이틀', 'caption', 'subtitle'],
      view: async () => (await import('./caption-panel.tsx')).CaptionPanel,
    },
  ],
};
