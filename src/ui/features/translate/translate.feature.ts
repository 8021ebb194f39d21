import { onUserChange } from '#ui/account/auth-store.ts';
import type { Feature } from '#ui/places/feature.ts';
import { NEW_CLIP_ORDER, RENDER_ORDER } from '#ui/places/steps.ts';
import { begunCopies } from './begun-copies.ts';

const steps = () => import('./translate-steps.ts');

const finishWhatWasBegun = () =>
  onUserChange(async ({ signedIn }) => {
    if (signedIn && begunCopies().length > 0) await (await import('./translate-clip.ts')).finishBegunCopies();
  });

export const feature: Feature = {
  startUp: [{ id: 'begun-copies', order: 430, waits: 'idle', run: finishWhatWasBegun }],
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
