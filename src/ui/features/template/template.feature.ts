import { Palette } from 'lucide-react';
import type { Feature } from '#ui/places/feature.ts';
import { NEW_CLIP_ORDER } from '#ui/places/steps.ts';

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
  newClipSteps: [
    {
      id: 'kept-look',
      order: NEW_CLIP_ORDER.look,
      load: async () => (await import('./kept-look.ts')).keptLookStep,
    },
  ],
};
