import { Palette } from 'lucide-react';
import type { Feature } from '#ui/places/feature.ts';

export const feature: Feature = {
  tabs: [
    {
      id: 'looks',
      order: 200,
      name: '꾸미기',
      icon: Palette,
      aliases: ['템플릿', '모양', '디자인', 'template', 'design'],
      view: async () => (await import('./template-panel.tsx')).TemplatePanel,
    },
  ],
};
