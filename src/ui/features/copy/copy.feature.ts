import { WandSparkles } from 'lucide-react';
import type { Feature } from '#ui/places/feature.ts';
import { followCopyOffer, copyOffered as when } from './copy-offered.ts';
import { COPY_TEXTS } from './ko-copy.ts';

const views = () => import('./copy-views.tsx');

export const feature: Feature = {
  startUp: [{ id: 'copy-offer', order: 500, run: followCopyOffer }],
  parts: [
    { id: 'ai-titles', order: 100, slot: 'title-words', when, view: async () => (await views()).TitleCopy },
  ],
  sections: [
    { id: 'ai-thumbnail', tab: 'clip', order: 350, when, view: async () => (await views()).ThumbnailCopy },
  ],
  elements: [
    {
      id: 'ai-texts',
      order: 150,
      name: COPY_TEXTS.texts,
      help: COPY_TEXTS.textsHelp,
      icon: WandSparkles,
      when,
      picker: async () => (await views()).TextsCopy,
    },
  ],
};
