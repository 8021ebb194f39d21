import { LayoutTemplate, Palette } from 'lucide-react';
import { TEMPLATE_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import type { Feature } from '#ui/places/feature.ts';
import { NEW_CLIP_ORDER } from '#ui/places/steps.ts';

export const feature: Feature = {
  screens: [
    {
      id: 'templates',
      order: 210,
      pageClass: 'page-templates',
      row: { name: '템플릿', icon: LayoutTemplate, help: '저장한 모양을 보고 새로 만들어요' },
      view: async () => (await import('./page/templates-screen.tsx')).TemplatesScreen,
    },
  ],
  tabs: [
    {
      id: 'looks',
      order: 200,
      name: '꾸미기',
      icon: Palette,
      aliases: ['템플릿', '모양', '디자인', ...Object.values(TEMPLATE_TEXTS.tags), 'template', 'design'],
      view: async () => (await import('./template-panel.tsx')).TemplatePanel,
    },
  ],
  newClipSteps: [
    {
      id: 'kept-look',
      order: NEW_CLIP_ORDER.look,
      load: async () => (await import('#ui/features/kept-look/kept-look.ts')).keptLookStep,
    },
  ],
};
