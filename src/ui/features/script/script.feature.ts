import { ScrollText } from 'lucide-react';
import type { Feature } from '#ui/places/feature.ts';

export const feature: Feature = {
  tabs: [
    {
      id: 'script',
      order: 100,
      name: '대본',
      icon: ScrollText,
      aliases: ['글', '말', '대사', 'script'],
      view: async () => (await import('./script-panel.tsx')).ScriptPanel,
    },
  ],
};
