import type { Feature } from '#ui/places/feature.ts';
import { NEW_CLIP_ORDER, RENDER_ORDER } from '#ui/places/steps.ts';

const steps = () => import('./translate-steps.ts');

export const feature: Feature = {
  sections: [
    {
      id: 'translate',
      tab: 'caption',
      order: 100,
      aliases: ['번역', '영어 자막', '외국어', 'translate'],
      view: async () => (await import('./translate-section.tsx')).TranslateSection,
    },
  ],
  renderSteps: [RENDER_ORDER.translation, RENDER_ORDER.translationLeft].map((order) => ({
    id: `translation-${order}`,
    order,
    load: async () => (await steps()).fillTranslationsBeforeBake,
  })),
  newClipSteps: [
    {
      id: 'translation',
      order: NEW_CLIP_ORDER.translation,
      load: async () => (await steps()).translateNewClips,
    },
  ],
};
